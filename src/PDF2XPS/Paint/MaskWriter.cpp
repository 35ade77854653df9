#include "PDF2XPS/Paint/MaskWriter.h"

#include <algorithm>

#include "Common/Boxes.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF2XPS/Paint/MarkupValues.h"
#include "SDF/Obj.h"

namespace vnx::pdf2xps {

using Common::Matrix2D;
using PDF::Element;
using PDF::GState;
using PDF::SoftMask;
using PDF::TransformRectBBox;

namespace {

constexpr double e_max_side = 1e8;
/// Not every reader follows references, so only a larger mask has one place for all that it masks.
constexpr size_t e_max_mask_elements = 50;

/// Whether content paints more than once, so that one paint may cover another. A mask's opacities add up, where its
/// colours would replace each other.
class OverlapFinder final : public PDF::ContentVisitor {
public:
    bool MayOverlap() const { return m_paint_count > 1; }

    void Visit(PDF::ContentWalker& walker, Element& element) override {
        if (!PDF::ElementMarksPage(element))
            return;
        const bool has_fill = !element.IsStroked() || element.IsFilled();
        m_paint_count += has_fill + element.IsStroked();
        // These two may paint any number of times, and hide some colours.
        const GState::Paint& paint = element.GetGState()->GetPaint(has_fill ? GState::e_fill : GState::e_stroke);
        const bool is_image = element.GetType() == Element::e_image;
        m_paint_count += paint.pattern.IsValid() || (is_image && element.GetMask() && element.GetMask()->IsArray());
        if (MayOverlap())
            walker.Stop();
    }

private:
    int m_paint_count = 0;
};

/// The visual as it lies in an element's own space.
std::shared_ptr<xps::VisualData> Place(const xps::VisualData& visual, const Matrix2D& matrix) {
    const auto placed = std::make_shared<xps::VisualData>();
    for (const auto& element : visual.elements)
        placed->elements.push_back(element->Clone());
    placed->elements.front()->transform = matrix;
    return placed;
}

bool HasTransferFunction(const SoftMask& mask) {
    const SDF::Obj* const transfer = mask.GetTransferFunct();
    return transfer && !transfer->IsName();  // "Identity"
}

}  // namespace

std::shared_ptr<const xps::Brush> MaskWriter::GetOpacityMask(PDF::ContentWalker& walker, const GState& state,
                                                             const Matrix2D& matrix) {
    const SoftMask* const mask = state.GetSoftMask();
    if (!mask)
        return nullptr;

    CommonRect area = walker.GetClip(), box;
    PDF::ColorPt backdrop;
    const bool shows_outside = HasTransferFunction(*mask) || (!mask->IsAlpha() && mask->GetBackdropColor(backdrop));
    if (!shows_outside && mask->GetBBox(box))
        area =
            Intersection(area, TransformRectBBox(state.GetSoftMaskTransform() * mask->GetMatrix(), box.Normalized()));
    if (!HasArea(area))
        return std::make_shared<xps::SolidColorBrush>(xps::Color(0, 0, 0, 0));
    VNX_CHECK(area.Width() < e_max_side && area.Height() < e_max_side, "A conversion error has occurred.");

    const Matrix2D to_element = matrix.Inverse();
    if (!IsMarkup(*mask)) {
        const auto brush = MakeDrawingBrush(m_page.images.Draw(*mask, state.GetSoftMaskTransform(), area), area);
        brush->transform = to_element;
        return brush;
    }
    const std::shared_ptr<xps::VisualData> visual = GetVisual(walker, state);
    if (visual->elements.empty())
        return std::make_shared<xps::SolidColorBrush>(xps::Color(0, 0, 0, 0));
    const auto brush = std::make_shared<xps::VisualBrush>();
    // Some readers hide all that a brush with a transform masks, so it has none where that can be.
    const bool can_be_placed = visual->key.empty() && to_element.m_b == 0 && to_element.m_c == 0;
    brush->visual = can_be_placed ? Place(*visual, to_element) : visual;
    brush->viewbox = brush->viewport = can_be_placed ? TransformRectBBox(to_element, area) : area;
    if (!can_be_placed)
        brush->transform = to_element;
    return brush;
}

bool MaskWriter::IsMarkup(const SoftMask& mask) {
    if (HasTransferFunction(mask))
        return false;
    if (mask.IsAlpha())
        return true;
    PDF::ColorPt backdrop;
    if (!m_page.context.is_xps || mask.GetBackdropColor(backdrop))
        return false;

    SDF::Obj* const group = mask.GetGroupForm();
    const auto [known, is_new] = m_simple_groups.try_emplace(SDF::Identity(group), false);
    if (is_new) {
        PDF::ElementReaderImpl reader;
        OverlapFinder finder;
        reader.Begin(group);
        PDF::ContentWalker(reader, finder).Walk();
        reader.End();
        known->second = !finder.MayOverlap();
    }
    return known->second;
}

/// In page space. A large one has a key, and stays within reach until the level ends.
std::shared_ptr<xps::VisualData> MaskWriter::GetVisual(PDF::ContentWalker& walker, const GState& state) {
    PageMarkup& markup = m_page.markup;
    if (markup.IsInVisual())  // walked anew, so that masks in masks can't multiply unseen
        return MakeVisual(walker, state);
    if (std::exchange(m_page_number, m_page.context.page_number) != m_page.context.page_number)
        m_masks.clear();

    const SDF::Obj* const dict = SDF::Identity(state.GetSoftMask()->GetSDFObj());
    const Matrix2D& matrix = state.GetSoftMaskTransform();
    const auto known = std::ranges::find_if(
        m_masks, [&](const KnownMask& other) { return other.dict == dict && other.matrix == matrix; });
    std::shared_ptr<xps::VisualData> visual;
    if (known != m_masks.end()) {
        visual = known->visual;
    } else {
        const size_t count_before = markup.GetKeptCount();
        visual = MakeVisual(walker, state);
        m_masks.push_back({dict, matrix, visual});
        if (markup.GetKeptCount() - count_before > e_max_mask_elements)
            visual->SetKey("x" + std::to_string(m_masks.size()));
    }
    if (!visual->key.empty() && !markup.FindResource(visual->key))
        markup.AddResource(visual);
    return visual;
}

std::shared_ptr<xps::VisualData> MaskWriter::MakeVisual(PDF::ContentWalker& walker, const GState& state) {
    const SoftMask& mask = *state.GetSoftMask();
    const Matrix2D from_group = state.GetSoftMaskTransform() * mask.GetMatrix();
    const Common::ScopeExit restore([this, outside = std::exchange(m_page.is_in_luminosity, !mask.IsAlpha())] {
        m_page.is_in_luminosity = outside;
    });
    return m_page.markup.MakeVisual({}, [&] {
        CommonRect box, clip = PDF::ContentWalker::e_everywhere;
        if (mask.GetBBox(box)) {
            xps::Canvas canvas;
            canvas.transform = from_group;
            canvas.clip = MakeRect(box.Normalized());
            m_page.markup.Open(std::move(canvas));
            clip = TransformRectBBox(from_group, box.Normalized());
        }
        walker.Enter([](PDF::IElementReader& reader) { reader.SoftMaskBegin(); }, clip);
    });
}

}  // namespace vnx::pdf2xps
