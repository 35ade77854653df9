#include "PDF/Text/TextPageBuilder.h"

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "PDF/Annot.h"
#include "PDF/Annots/AppearanceFit.h"
#include "PDF/Annots/Visibility.h"
#include "PDF/Content/ElementQueries.h"
#include "PDF/Content/NextReadable.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/Render/DrawnBox.h"
#include "PDF/Text/GlyphBoxCache.h"
#include "PDF/TextExtractor.h"
#include "PDF/Writer/BorrowedResources.h"

namespace vnx::PDF {
namespace {

/// Beyond any page. Text that lies farther off has no place.
constexpr CommonRect e_everywhere{-1e9, -1e9, 1e9, 1e9};

/// The layer of marked content; null for other marks.
const SDF::Obj* FindLayer(const Element& mark) {
    const SDF::Obj* tag = mark.GetMCTag();
    return tag && tag->IsName("OC") ? SDF::Identity(mark.GetMCPropertyDict()) : nullptr;
}

}  // namespace

TextPageBuilder::Sheet::Sheet(TextPageBuilder& page)
    : layout(page.m_arena, !(page.m_flags & TextExtractor::e_no_dup_remove), page.m_is_right_to_left),
      runs(page.m_arena, layout, *page.mp_boxes, page.m_mirror) {}

TextPageBuilder::TextPageBuilder(uint32_t flags, bool is_right_to_left, const Common::CancelFlag* cancel)
    : m_flags(flags), m_is_right_to_left(is_right_to_left), mp_cancel(cancel) {
    m_reader.SetCancelFlag(cancel);
}

void TextPageBuilder::ReadPage(const Page& page, const CommonRect* clip, TextExtractor::Scope scope,
                               const OCG::Context* layers) {
    CommonRect box = page.GetBox(GetDrawnBox(page, Page::e_crop)).Normalized();
    if (m_is_right_to_left)
        m_mirror = {-1, 0, 0, 1, box.Width(), 0};
    if (scope == TextExtractor::e_everything)
        box = e_everywhere;
    if (clip && !box.IntersectRect(CommonRect(box), *clip))
        return;
    Begin(page, scope, layers);
    if (SDF::SurviveDamage([&] { m_reader.Begin(page, mp_layers.get()); }))
        ReadContent({.clip = {box}});

    const size_t annot_count = scope == TextExtractor::e_content ? 0 : page.GetNumAnnots();
    for (size_t i = 0; i < annot_count; ++i)
        ReadAppearance(page, Annot(page.GetAnnot(i)), box);
    for (size_t i = 0; scope == TextExtractor::e_everything && i < annot_count; ++i)
        ReadOtherAppearances(page, Annot(page.GetAnnot(i)), box);
    Finish();
}

void TextPageBuilder::ReadAnnot(const Page& page, const Annot& annot) {
    Begin(page, TextExtractor::e_everything, nullptr);
    ReadAppearance(page, annot, e_everywhere);
    ReadOtherAppearances(page, annot, e_everywhere);
    Finish();
}

void TextPageBuilder::Begin(const Page& page, TextExtractor::Scope scope, const OCG::Context* layers) {
    SDF::SDFDoc* doc = page.GetSDFObj()->GetDoc();
    VNX_CHECK(doc, "The page belongs to no document");
    m_scope = scope;
    if (scope != TextExtractor::e_content)
        mp_layers = layers ? std::make_unique<OCG::Context>(*layers) : OCG::MakeViewingContext(*doc);
    mp_boxes = &GlyphBoxCache::Of(*doc);
    FindRuns(nullptr, false);  // what is seen comes first
}

void TextPageBuilder::Finish() {
    for (Sheet& sheet : m_sheets) {
        sheet.runs.Finish();
        std::ranges::move(sheet.layout.Finish(mp_cancel), std::back_inserter(m_flows));
    }
}

/// Its text counts even where it isn't read: the offsets of what follows must not depend on that.
void TextPageBuilder::ReadAppearance(const Page& page, const Annot& annot, const CommonRect& clip) {
    std::optional<Part> part;
    SDF::SurviveDamage([&] {
        if (!annot.IsValid())
            return;
        if (const auto [appearance, rect] = mp_scratch->FindOrCreate(annot, page); appearance)
            part = BeginAppearance(page, annot, *appearance, rect, clip);
    });
    if (part)
        ReadContent(*part);
}

/// Of buttons that are pressed, for example.
void TextPageBuilder::ReadOtherAppearances(const Page& page, const Annot& annot, const CommonRect& clip) {
    if (!annot.IsValid())
        return;
    const SDF::Obj* shown = SDF::Identity(Annots::FindAppearanceStream(annot));
    for (SDF::Obj* appearance : GetAppearances(*annot.GetSDFObj())) {
        if (SDF::Identity(appearance) == shown)
            continue;
        std::optional<Part> part;
        SDF::SurviveDamage([&] { part = BeginAppearance(page, annot, *appearance, annot.GetRect(), clip); });
        if (part)
            ReadContent({part->clip, SDF::Identity(appearance), /*is_hidden=*/true});
    }
}

TextPageBuilder::Part TextPageBuilder::BeginAppearance(const Page& page, const Annot& annot, SDF::Obj& appearance,
                                                       const CommonRect& rect, const CommonRect& clip) {
    const auto fit = Annots::PlaceAppearance(annot, page.GetRotation(), appearance, rect);
    const CommonRect shown = Intersection(clip, Annots::GetShownRect(annot, page.GetRotation(), rect));
    const bool is_hidden = !fit || shown == CommonRect() || !Annots::IsShown(annot, mp_layers.get());
    m_reader.Begin(&appearance, Annots::FindBorrowedResources(appearance, page), mp_layers.get());
    m_reader.SetStartMatrix(fit ? fit->form_to_page : Common::Matrix2D(1, 0, 0, 1, rect.x1, rect.y1));
    return {{m_scope == TextExtractor::e_everything ? clip : shown}, SDF::Identity(annot.GetSDFObj()), is_hidden};
}

/// Reads the level that was just begun, and ends it.
void TextPageBuilder::ReadContent(Part part) {
    struct Mark {
        const SDF::Obj* owner;
        RunBuilder* runs;
    };
    std::vector<Mark> marks;
    std::vector<Clip> saved_clips;
    if (RunBuilder* runs = FindRuns(part.owner, part.is_hidden))
        runs->ForgetBlank();
    while (const Element* element = NextReadable(m_reader)) {
        VNX_CHECK(++m_element_count <= Common::Limits::e_max_page_elements, "The page has too many elements");
        m_text_count += element->GetType() == Element::e_text || element->GetType() == Element::e_text_begin;
        const bool is_hidden = part.is_hidden || !element->IsOCVisible();
        const SDF::Obj* owner = marks.empty() ? part.owner : marks.back().owner;
        if (element->GetType() == Element::e_text) {
            ReadText(*element, part.clip.box, FindRuns(owner, is_hidden));
            part.clip.is_rectangular = part.clip.is_rectangular && (is_hidden || !IsClippingElement(*element));
        } else if (element->GetType() == Element::e_form) {
            ReadForm(*element, {part.clip, owner, is_hidden});
        } else if (element->GetType() == Element::e_marked_content_begin) {
            if (const SDF::Obj* layer = FindLayer(*element))
                owner = layer;
            marks.push_back({owner, FindRuns(owner, is_hidden)});
            if (marks.back().runs)
                SDF::SurviveDamage([&] { marks.back().runs->BeginSpan(SpanText(*element)); });
        } else if (element->GetType() == Element::e_marked_content_end) {
            if (!marks.empty() && marks.back().runs)
                marks.back().runs->EndSpan();
            if (!marks.empty())
                marks.pop_back();
        } else if ((m_flags & TextExtractor::e_remove_hidden_text) && !(is_hidden && ElementMarksPage(*element))) {
            SDF::SurviveDamage([&] { TrackHiding(*element, part.clip, saved_clips); });
        }
    }
    m_reader.End();
}

void TextPageBuilder::ReadForm(const Element& form, Part part) {
    const SDF::Obj* stream = SDF::Identity(form.GetXObject());
    if (m_forms_without_text.contains(stream))
        return;
    const uint64_t text_count = m_text_count;

    const auto begin = [&] {
        if (CommonRect box; m_scope != TextExtractor::e_everything && form.GetBBox(box))
            part.clip.box = Intersection(part.clip.box, box);
        if (const SDF::Obj* layer = stream->FindDict("OC"))
            part.owner = SDF::Identity(layer);
        m_reader.FormBegin();
    };
    if (SDF::SurviveDamage(begin))
        ReadContent(part);
    VNX_CHECK(!m_reader.GetRepeatBudget()->IsUsedUp(), "The page repeats its content too often");

    // Drawings use their symbols thousands of times. A form that borrows its resources may be another one each time.
    if (m_text_count == text_count && !(m_flags & TextExtractor::e_remove_hidden_text) && stream->FindDict("Resources"))
        m_forms_without_text.insert(stream);
}

/// Without `runs` it only counts.
void TextPageBuilder::ReadText(const Element& text, const CommonRect& clip, RunBuilder* runs) {
    const auto source_offset = Common::SaturateCast<int32_t>(m_code_byte_count);
    m_code_byte_count += text.GetTextData().size();
    if (!runs) {
        const auto end = Common::SaturateCast<int32_t>(m_code_byte_count);
        if (!m_unread.empty() && m_unread.back().end == source_offset)
            m_unread.back().end = end;
        else
            m_unread.push_back({source_offset, end});
        return;
    }
    const GState& state = *text.GetGState();
    if ((m_flags & TextExtractor::e_no_invisible_text) && state.GetTextRenderMode() == GState::e_invisible_text &&
        state.GetFont().GetType() != Font::e_Type3)
        return;
    SDF::SurviveDamage([&] { runs->AddElement(text, clip, m_element_count, source_offset); });
    VNX_CHECK(runs->GetCharacterCount() <= Common::Limits::e_max_page_characters, "The page has too much text");
}

/// Null for what isn't read.
RunBuilder* TextPageBuilder::FindRuns(const SDF::Obj* owner, bool is_hidden) {
    if (is_hidden && m_scope != TextExtractor::e_everything)
        return nullptr;
    Sheet*& sheet = m_sheets_by_owner[is_hidden ? owner : nullptr];
    if (!sheet)
        sheet = &m_sheets.emplace_back(*this);
    return &sheet->runs;
}

void TextPageBuilder::TrackHiding(const Element& element, Clip& clip, std::vector<Clip>& saved_clips) {
    CommonRect box;
    switch (element.GetType()) {
        case Element::e_group_begin:
            saved_clips.push_back(clip);
            break;
        case Element::e_group_end:
            clip = saved_clips.back();
            saved_clips.pop_back();
            break;
        case Element::e_path:
            if (element.IsClippingPath() && element.GetBBox(box))
                clip = {Intersection(clip.box, box), clip.is_rectangular && IsUprightRectangle(element)};
            break;
        case Element::e_image:
        case Element::e_inline_image:
            if (clip.is_rectangular && element.GetBBox(box) && BoxesOverlap(box, clip.box) &&
                HidesWhatLiesBelow(element))
                m_occluders.push_back({m_element_count, TransformRectBBox(m_mirror, Intersection(clip.box, box))});
            break;
        default:
            break;
    }
}

void TextPageBuilder::WriteLayout(TextExtractorImpl& store) const {
    store.SetMirror(m_mirror);
    store.SetUnread(m_unread);
    store.KeepFontsAlive(mp_scratch);
    uint64_t character_count = 0, run_count = 0;
    for (const Sheet& sheet : m_sheets) {
        character_count += sheet.runs.GetCharacterCount();
        run_count += sheet.runs.GetRunCount();
    }
    store.Reserve(character_count, run_count);
    LayoutWriter writer(store, m_occluders, m_is_right_to_left);
    for (const TextBlockList& flow : m_flows)
        writer.WriteFlow(flow);
}

}  // namespace vnx::PDF
