#include "PDF/Content/ContentWalker.h"

#include <utility>

#include "PDF/Content/ElementQueries.h"
#include "PDF/Content/RepeatBudget.h"

namespace vnx::PDF {
namespace {

/// An exception takes as long as reading some hundred elements.
constexpr uint64_t e_steps_per_failure = 200;

/// What has no area adds nothing, but is an area of its own.
void Extend(std::optional<CommonRect>& area, const CommonRect& box) {
    if (!area || !HasArea(*area))
        area = box;
    else if (HasArea(box))
        area = UniteBoxes(*area, box);
}

}  // namespace

ContentVisitor::~ContentVisitor() = default;

void ContentVisitor::VisitForm(ContentWalker& walker, Element& /*form*/) { walker.EnterForm(); }

void ContentVisitor::OnDamage(ContentWalker& /*walker*/, const Common::Exception&, const Element* /*element*/) {}

bool ContentVisitor::GetBox(const Element& element, CommonRect& box) { return element.GetBBox(box); }

ContentWalker::ContentWalker(IElementReader& reader, ContentVisitor& visitor, const Common::CancelFlag* cancel,
                             uint64_t max_elements)
    : m_reader(reader), m_visitor(visitor), mp_cancel(cancel), m_max_elements(max_elements) {
    if (mp_cancel)
        m_reader.SetCancelFlag(mp_cancel);
}

ContentWalker::~ContentWalker() {
    if (mp_cancel)
        m_reader.SetCancelFlag(nullptr);
}

void ContentWalker::Walk(const CommonRect& box) {
    const Clip clip{box, IsClipRectangular()};
    const Level outer = std::exchange(m_level, {clip, clip, {}, m_saved_clips.size()});
    const Common::ScopeExit leave([&] {
        m_saved_clips.resize(m_level.first_saved_clip);
        m_level = outer;
    });
    while (Element* element = Next()) {
        Survive(element, [&] {
            if (element->GetType() == Element::e_form)
                m_visitor.VisitForm(*this, *element);
            else
                m_visitor.Visit(*this, *element);
        });
    }
}

void ContentWalker::EnterForm() {
    const Element* form = m_reader.Current();
    VNX_CHECK(form && form->GetType() == Element::e_form, "Failed to open a Form XObject");
    CommonRect box;
    const CommonRect clip = m_visitor.GetBox(*form, box) ? Intersection(GetClip(), box) : GetClip();
    Enter([](IElementReader& reader) { reader.FormBegin(); }, clip);
}

Element* ContentWalker::Next() {
    while (!MustStop()) {
        m_level.clip = m_level.next_clip;
        Element* element = nullptr;
        bool is_read = false;
        Survive(nullptr, [&] {
            element = m_reader.Next();
            is_read = true;
        });
        if (!is_read)
            continue;
        if (!element)
            return nullptr;
        ++m_element_count;
        Survive(element, [&] { FollowClip(*element); });
        if (element->IsOCVisible() || !ElementMarksPage(*element))
            return element;
    }
    return nullptr;
}

bool ContentWalker::MustStop() {
    m_is_stopped |= Common::IsCancelled(mp_cancel) || m_element_count >= m_max_elements;
    return m_is_stopped;
}

void ContentWalker::FollowClip(const Element& element) {
    switch (element.GetType()) {
        case Element::e_group_begin:
            m_saved_clips.push_back(m_level.clip);
            return;
        case Element::e_group_end:
            if (m_saved_clips.size() > m_level.first_saved_clip) {
                m_level.clip = m_level.next_clip = m_saved_clips.back();
                m_saved_clips.pop_back();
            }
            return;
        case Element::e_path:
            if (CommonRect box; element.IsClippingPath() && m_visitor.GetBox(element, box))
                m_level.next_clip = {Intersection(GetClip(), box), IsClipRectangular() && IsUprightRectangle(element)};
            return;
        case Element::e_text:
            if (CommonRect box; IsClippingElement(element) && m_visitor.GetBox(element, box))
                Extend(m_level.text_clip, Intersection(GetClip(), box));
            return;
        case Element::e_text_end:
            if (m_level.text_clip)
                m_level.next_clip = {*std::exchange(m_level.text_clip, std::nullopt), false};
            return;
        default:
            return;
    }
}

std::optional<CommonRect> ContentWalker::GetVisibleBox(const Element& element) const {
    CommonRect box;
    if (!m_visitor.GetBox(element, box)) {
        if (element.GetType() != Element::e_form && element.GetType() != Element::e_shading)
            return std::nullopt;
        box = GetClip();
    }
    box = Intersection(GetClip(), box.Normalized());
    return HasArea(box) ? std::optional(box) : std::nullopt;
}

bool ContentWalker::IsComplete() const {
    const RepeatBudget* budget = m_reader.GetRepeatBudget();
    return !m_is_stopped && !m_has_damage && !(budget && budget->IsUsedUp());
}

/// A failure is told to the visitor, which may throw it on.
template <class Work>
void ContentWalker::Survive(const Element* element, Work&& work) {
    try {
        work();
    } catch (const Common::IOException&) {
        throw;
    } catch (const Common::BadAllocException&) {
        throw;
    } catch (const Common::Exception& failure) {
        m_has_damage = true;
        if (RepeatBudget* const budget = m_reader.GetRepeatBudget())
            budget->Spend(e_steps_per_failure);
        m_visitor.OnDamage(*this, failure, element);
    }
}

}  // namespace vnx::PDF
