#include "PDF2XPS/PageMarkup.h"

#include <cmath>

#include "Common/Exception.h"

namespace vnx::pdf2xps {
namespace {

/// XML readers refuse what is nested much deeper.
constexpr size_t e_max_canvases = 100;

}  // namespace

void PageMarkup::Begin(Filters::FilterWriter& part, const Common::Matrix2D& page_transform) {
    mp_part = &part;
    m_matrix = {};
    m_kept_count = 0;
    m_levels.assign(1, {0, false});
    auto root = std::make_unique<xps::Canvas>();
    root->transform = page_transform;
    m_canvases.clear();
    m_canvases.push_back({std::move(root), {}, nullptr});
}

void PageMarkup::End() {
    while (!m_levels.empty())
        CloseLevel();
    mp_part = nullptr;
}

Common::Matrix2D PageMarkup::GetPlacement(const Common::Matrix2D& matrix) const {
    constexpr double e_rounding = 1e-10;
    Common::Matrix2D placement = m_matrix.Inverse() * matrix;
    const double size =
        std::abs(placement.m_a) + std::abs(placement.m_b) + std::abs(placement.m_c) + std::abs(placement.m_d);
    for (double* const number : {&placement.m_a, &placement.m_b, &placement.m_c, &placement.m_d})
        if (std::abs(*number) < e_rounding * size)
            *number = 0;
    for (double* const number : {&placement.m_h, &placement.m_v})
        if (std::abs(*number) < e_rounding)
            *number = 0;
    return placement;
}

void PageMarkup::Write(const xps::Element& element) {
    FlushPending();
    if (IsHidden())
        return;
    for (size_t i = m_first_canvas; i < m_canvases.size(); ++i)
        if (const auto canvas = std::exchange(m_canvases[i].pending, nullptr))
            Emit(*canvas);
    Emit(element);
}

void PageMarkup::Write(const xps::Element& element,
                       std::initializer_list<const xps::ResourceDictionary*> dictionaries) {
    WithinLevel([&] {
        for (const xps::ResourceDictionary* const dictionary : dictionaries) {
            if (!dictionary)
                continue;
            xps::Canvas canvas;
            canvas.resources.SetRemote(dictionary);
            Open(std::move(canvas));
        }
        Write(element);
    });
}

void PageMarkup::Emit(const xps::Element& element) {
    if (!mp_visual)
        return element.Write(m_context, *mp_part);
    VNX_CHECK(!IsFull() || element.GetType() == xps::Element::e_canvas_end, e_too_large);
    ++m_kept_count;
    mp_visual->elements.push_back(element.Clone());
}

void PageMarkup::Open(xps::Canvas canvas) {
    FlushPending();
    if (IsHidden())
        return;
    if (m_canvases.size() >= e_max_canvases) {
        HideRest();
        VNX_THROW("Too many nested canvases. This may be caused by an error in the PDF file.");
    }
    const Common::Matrix2D outside = m_matrix;
    m_matrix *= canvas.transform;
    m_canvases.push_back({std::make_unique<xps::Canvas>(std::move(canvas)), outside, nullptr});
}

void PageMarkup::AddResource(std::shared_ptr<const xps::ResourceElement> resource) {
    xps::Canvas canvas;
    canvas.resources.Add(resource);
    const size_t count = m_canvases.size();
    Open(std::move(canvas));
    if (m_canvases.size() > count)
        m_canvases.back().resource = std::move(resource);
}

std::shared_ptr<const xps::ResourceElement> PageMarkup::FindResource(std::string_view key) const {
    for (size_t i = m_canvases.size(); i > m_first_canvas; --i)
        if (const auto& resource = m_canvases[i - 1].resource; resource && resource->key == key)
            return resource;
    return nullptr;
}

void PageMarkup::EndLevel() {
    if (m_levels.size() > m_first_level)
        CloseLevel();
}

size_t PageMarkup::EnterLevel() {
    BeginLevel();
    return std::exchange(m_first_level, m_levels.size());
}

void PageMarkup::LeaveLevel(size_t outer) {
    while (m_levels.size() >= m_first_level)
        CloseLevel();
    m_first_level = outer;
}

void PageMarkup::CloseLevel() {
    FlushPending();
    const size_t canvas_count = m_levels.back().canvas_count;
    m_levels.pop_back();
    while (m_canvases.size() > canvas_count) {
        const bool is_written = !m_canvases.back().pending;
        m_matrix = m_canvases.back().outside;
        m_canvases.pop_back();
        if (is_written)
            Emit(xps::CanvasEnd());
    }
}

}  // namespace vnx::pdf2xps
