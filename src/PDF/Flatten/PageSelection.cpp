#include "PDF/Flatten/PageSelection.h"

#include <cmath>
#include <numbers>

#include "Common/Numeric.h"
#include "Common/ScopeExit.h"
#include "PDF/Content/ElementQueries.h"
#include "PDF/Geometry/DeviceGeometry.h"
#include "PDF/Image/Image.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Flatten {
namespace {

using Common::SaturateCast;

constexpr uint64_t e_most_elements = 10'000;
/// Of the picture's bytes, what one segment of a path counts for.
constexpr uint64_t e_segment_share = 10'000;

}  // namespace

PageSelection::PageSelection(const FlattenSettings& settings, bool overprint, const RasterSize& picture)
    : m_settings(settings),
      m_overprint(overprint),
      m_picture_bytes(uint64_t{3} * picture.width * picture.height),
      m_counts_cost(picture.dpi >= settings.m_least_dpi) {}

bool PageSelection::NeedsFlattening(IPDFElementReader& reader) {
    mp_reader = &reader;
    PrescanContent();
    return m_is_needed;
}

void PageSelection::PrescanContent() {
    while (Element* element = m_is_needed ? nullptr : mp_reader->Next()) {
        ++m_element_count;
        PrescanElement(*element);
        m_is_needed |= (m_settings.m_flatten_paths && m_segment_count > 0) ||
                       (m_settings.m_flatten_images && m_has_images_to_join) || IsCostly();
    }
}

bool PageSelection::IsCostly() const {
    return m_counts_cost && (m_element_count > e_most_elements ||
                             m_picture_bytes / e_segment_share * m_segment_count + m_image_cost > m_picture_bytes);
}

void PageSelection::PrescanElement(const Element& element) {
    const GState& state = *element.GetGState();
    m_is_needed |= HasEffects(state);
    mp_reader->ClearChangeList();
    if (m_is_needed)
        return;
    for (const GState::Side side : {GState::e_fill, GState::e_stroke})
        if (IsPattern(state, side))
            PrescanPattern(state, side == GState::e_fill);

    switch (element.GetType()) {
        case Element::e_path:
            m_segment_count += element.GetPathTypes().size();
            break;
        case Element::e_text:
            m_is_needed |=
                (m_settings.m_check_type3_text && state.GetFont().GetType() == Font::e_Type3) ||
                (m_settings.m_rasterize_stroked_text && state.GetTextRenderMode() == GState::e_stroke_text) ||
                (m_settings.m_joins_cut_text && m_has_text_clip) || m_glyph_effects.IsUsedBy(element, *mp_reader);
            m_has_clipping_text |= IsClippingElement(element);
            break;
        case Element::e_text_end:
            m_has_text_clip = m_has_clipping_text;
            break;
        case Element::e_image:
            AddImage(element);
            break;
        case Element::e_form:
            if (element.GetFormXObj().IsTransparencyGroup() || m_settings.m_joins_cut_text) {  // its box may cut
                m_is_needed = true;
            } else {
                mp_reader->FormBegin();
                const Common::ScopeExit end([this] { mp_reader->End(); });
                PrescanContent();
            }
            break;
        default:
            break;
    }
}

bool PageSelection::HasEffects(const GState& state) const {
    const auto is_set = [this](GState::GStateAttribute attribute) { return mp_reader->IsChanged(attribute); };
    return state.GetSoftMask() ||
           (m_settings.m_check_text_patterns &&
            (IsPattern(state, GState::e_fill) || IsPattern(state, GState::e_stroke))) ||
           (is_set(GState::e_blend_mode) && !IsNormal(state.GetBlendMode())) ||
           (m_overprint && is_set(GState::e_stroke_overprint) && state.GetStrokeOverprint()) ||
           (m_overprint && is_set(GState::e_fill_overprint) && state.GetFillOverprint());
}

void PageSelection::PrescanPattern(const GState& state, bool fill) {
    const PatternColor& pattern = fill ? state.GetFillPattern() : state.GetStrokePattern();
    const SDF::Obj* cell = pattern.GetSDFObj();
    if (!cell || !cell->IsStream() || !m_visited_patterns.insert(SDF::Identity(cell)).second)
        return;
    mp_reader->PatternBegin(&state, fill, true);
    const Common::ScopeExit end([this] { mp_reader->End(); });
    PrescanContent();
}

/// A picture such as flattening makes them. To make it again would only cost quality.
bool PageSelection::IsFlattened(const Element& image) const {
    const Common::Matrix2D& m = image.GetCTM();
    const bool is_upright = (m.m_b == 0 && m.m_c == 0) || (m.m_a == 0 && m.m_d == 0);
    if (!is_upright || image.GetType() != Element::e_image || image.GetMask() || image.GetSoftMask() ||
        image.GetBitsPerComponent() != 8 || image.GetImageColorSpace().GetType() != ColorSpace::e_device_rgb)
        return false;
    const ImageCompression compression = Image(image.GetXObject()).GetCompressionType();
    const double dots = std::hypot(image.GetImageWidth(), image.GetImageHeight());
    return (compression == e_comp_dct || compression == e_comp_flate) &&
           dots * 72 <= 1.02 * m_settings.m_dpi * std::numbers::sqrt2 * GetZoom(m);
}

void PageSelection::AddImage(const Element& image) {
    m_has_images_to_join |= m_image_cost > 0 || !IsFlattened(image);
    const Common::Matrix2D& m = image.GetCTM();
    const double scale = GetZoom(m);
    ImageCost(image, scale);
    SDF::Obj* mask = image.GetMask() ? image.GetMask() : image.GetSoftMask();
    if (mask && mask->IsStream())
        ImageCost(Image(mask), scale);
}

void PageSelection::ImageCost(const ImageBase& image, double scale) {
    const double bits = double(image.GetBitsPerComponent()) * image.GetComponentNum();
    m_image_cost += m_settings.m_output_image_cost
                        ? ConvertedImageCost(image, scale)
                        : SaturateCast<uint64_t>(double(image.GetImageHeight()) * image.GetImageWidth() * bits / 8);
}

/// What the image will take once the converter has brought it to the output's resolution.
uint64_t PageSelection::ConvertedImageCost(const ImageBase& image, double scale) const {
    const double width = image.GetImageWidth(), height = image.GetImageHeight();
    const int components = image.GetComponentNum(), bits = image.GetBitsPerComponent() * components;
    const auto raw = SaturateCast<uint64_t>(height * width * bits / 8);
    const bool is_mono = bits == 1;
    const double dpi = m_settings.m_dpi, limit = is_mono ? 3 * dpi : 1.5 * dpi, target = is_mono ? 2 * dpi : dpi;
    const double resolution = std::trunc((width + height) / 2) / scale * 72;
    const auto budget = static_cast<double>(m_settings.m_max_image_pixels);
    if (!(resolution > limit) && width * height <= budget)
        return raw;

    const double cap = std::sqrt(budget / (width * height) * resolution * resolution);
    const bool turns_gray = is_mono && image.IsImageMask() && cap < 0.9 * std::min(target, resolution);
    const double new_bits = is_mono ? (turns_gray ? 8 : 1) : components * 8;
    const double ratio = std::trunc(std::min(target, cap)) / resolution;
    return std::min(raw, SaturateCast<uint64_t>(std::trunc(height * ratio) * std::trunc(width * ratio) * new_bits / 8));
}

}  // namespace vnx::PDF::Flatten
