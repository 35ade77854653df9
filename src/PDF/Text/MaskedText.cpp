/*
 * Finds the characters of a text element that can't be seen, by drawing each soft mask into a
 * picture of one byte per pixel and looking at the pixels under each glyph's ink. Group objects
 * keep a stack of the masks of the forms around the text, to which FindHidden adds the element's
 * own; one mask that hides a glyph is enough. Pictures are made on demand and kept for the
 * elements that follow.
 */
#include "PDF/Text/MaskedText.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Common/Boxes.h"
#include "PDF/Content/TextOutline.h"
#include "PDF/FormXObj.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/PixelBuffers.h"
#include "PDF/Render/PictureDrawing.h"
#include "PDF/SoftMask.h"
#include "PDF/Text/GlyphBoxCache.h"
#include "SDF/Damage.h"

namespace vnx::PDF {
namespace {

constexpr uint32_t e_dpi = 144;
constexpr uint64_t e_max_pixels = 4'000'000;
constexpr size_t e_max_pictures = 8;
/// Out of 255. What is fainter can't be read.
constexpr uint8_t e_least_visible = 13;

/// Other masks hide what lies outside their group.
bool MayShowOutside(const SoftMask& mask) {
    // A function may turn 0 into something visible, so its presence is enough. Without one, a
    // luminosity mask shows outside where its backdrop isn't black.
    const SDF::Obj* const transfer = mask.GetTransferFunct();
    if (transfer && !transfer->IsName())
        return true;
    ColorPt backdrop, gray;
    const ColorSpace space = mask.GetColorSpace();
    if (mask.IsAlpha() || !mask.GetBackdropColor(backdrop) || !space.IsNotNull())
        return false;
    space.Convert2Gray(backdrop, gray);
    return gray.Get(0) > 0;
}

/// The pixels that lie in a stretch, or at least the one in its middle: those on the edges may belong to what is
/// around.
std::pair<int, int> GetWholePixels(double start, double end, int count) {
    // From 2.3 to 5.8 the middle is pixel 4, and the result is 3 up to but not including 5. From
    // 2.3 to 2.9 no whole pixel lies inside, and the clamps leave pixel 2. The count must be at
    // least 1.
    const int middle = std::clamp(static_cast<int>((start + end) / 2), 0, count - 1);
    return {std::clamp(static_cast<int>(std::ceil(start)), 0, middle),
            std::clamp(static_cast<int>(end), middle + 1, count)};
}

}  // namespace

std::vector<bool> MaskedText::FindHidden(const Element& text) {
    if (!IsMasked(text) || text.GetChars().empty())
        return {};
    // Holds shared pointers, since GetPicture may drop an earlier picture from m_recent while
    // these are gathered.
    std::vector<PicturePtr> pictures;
    for (const PlacedMask& group : m_groups)
        pictures.push_back(GetPicture(group));
    if (const GState& state = *text.GetGState(); state.GetSoftMask())
        pictures.push_back(GetPicture({*state.GetSoftMask(), state.GetSoftMaskTransform()}));

    const Font& font = text.GetGState()->GetFont();
    const Common::Matrix2D glyph_matrix = GetGlyphMatrix(text), to_page = text.GetCTM() * text.GetTextMatrix();
    std::vector<bool> hidden;
    bool hides_any = false, is_hidden = false;
    // For blank, A, blank, B with A hidden, the first blank is noted as shown until A sets it to
    // hidden, the second takes over A's state, and B gets its own: true, true, true, false. Glyphs
    // without ink on the page count as blanks.
    size_t blanks_before = 0;  // they go with the first letter, those behind it with the letter before
    for (const CharData& c : text.GetChars()) {
        Common::Matrix2D placed = glyph_matrix;
        placed.Translate(c.x, c.y);
        const std::optional<CommonRect> ink = m_glyphs.GetGlyphUnitBox(font, c.char_code);
        const CommonRect box = ink ? Intersection(m_page, TransformRectBBox(to_page * placed, *ink)) : CommonRect();
        if (HasArea(box)) {
            is_hidden = std::ranges::any_of(pictures, [&](const PicturePtr& picture) { return picture->Hides(box); });
            if (blanks_before == hidden.size())
                hidden.assign(blanks_before, is_hidden);
        } else if (blanks_before == hidden.size()) {
            ++blanks_before;
        }
        hides_any |= is_hidden;
        hidden.push_back(is_hidden);
    }
    return hides_any ? hidden : std::vector<bool>();
}

bool MaskedText::IsMasked(const Element& element) const {
    return !m_groups.empty() || element.GetGState()->GetSoftMask();
}

MaskedText::Group::Group(MaskedText& masked_text, const Element& form)
    : m_masked_text(masked_text),
      m_is_masked(form.GetGState()->GetSoftMask() && form.GetFormXObj().IsTransparencyGroup()) {
    if (m_is_masked)
        masked_text.m_groups.push_back({*form.GetGState()->GetSoftMask(), form.GetGState()->GetSoftMaskTransform()});
}

// Takes off whatever mask is last, so groups must end in the reverse order of their start.
MaskedText::Group::~Group() {
    if (m_is_masked)
        m_masked_text.m_groups.pop_back();
}

MaskedText::PicturePtr MaskedText::GetPicture(const PlacedMask& placed) {
    const auto known = std::ranges::find_if(m_recent, [&](const PicturePtr& picture) {
        return picture->mask == placed.mask.GetSDFObj() && picture->matrix == placed.matrix;
    });
    if (known != m_recent.end())
        return *known;
    // The picture made first goes, even if it was used just now.
    if (m_recent.size() == e_max_pictures)
        m_recent.erase(m_recent.begin());
    return m_recent.emplace_back(Draw(placed));
}

MaskedText::PicturePtr MaskedText::Draw(const PlacedMask& placed) const {
    const auto& [mask, matrix] = placed;
    const auto picture = std::make_shared<Picture>();
    picture->mask = mask.GetSDFObj();
    picture->matrix = matrix;
    picture->area = m_page;
    if (CommonRect box; !MayShowOutside(mask) && mask.GetBBox(box))
        picture->area = Intersection(m_page, TransformRectBBox(matrix * mask.GetMatrix(), box.Normalized()));
    const CommonRect& area = picture->area;
    if (!HasArea(area))
        return picture;

    const RasterSize size = ComputeRasterSize(area.Width(), area.Height(), e_dpi, e_max_pixels);
    picture->width = static_cast<int>(size.width);
    picture->height = static_cast<int>(size.height);
    // Each axis has its own scale because the size is in whole pixels. With x from 100 to 300 and
    // 400 pixels, the scale is 2, and x = 150 falls on 150 * 2 - 200 = 100.
    const double x_scale = size.width / area.Width(), y_scale = size.height / area.Height();
    picture->to_pixels = {x_scale, 0, 0, y_scale, -area.x1 * x_scale, -area.y1 * y_scale};
    picture->values.assign(size_t{size.width} * size.height, 255);  // what can't be drawn hides nothing
    SDF::SurviveDamage(*mask.GetSDFObj(), [&] {
        std::vector<uint8_t> pixels(4 * picture->values.size());
        DrawSoftMask(mask, matrix, {pixels.data(), picture->width, picture->height, picture->to_pixels, area});
        const Function transfer = GetTransferFunction(mask);
        LuminosityToGrayAlpha(pixels, size.width, size.height, size_t{4} * size.width, &transfer);
        // Each pixel now takes two bytes, of which the second is kept: that of pixel 3 is byte 7.
        // As this step comes last, a failure above leaves all values at 255.
        for (size_t i = 0; i < picture->values.size(); ++i)
            picture->values[i] = pixels[2 * i + 1];
    });
    return picture;
}

bool MaskedText::Picture::Hides(const CommonRect& box) const {
    const CommonRect part = Intersection(box, area);
    // This also answers for a picture without area, which has no values to read.
    if (!HasArea(part))
        return true;
    const CommonRect pixels = TransformRectBBox(to_pixels, part);
    const auto [left, right] = GetWholePixels(pixels.x1, pixels.x2, width);
    const auto [bottom, top] = GetWholePixels(pixels.y1, pixels.y2, height);
    for (int y = bottom; y < top; ++y) {
        const uint8_t* const row = &values[size_t{1} * y * width];
        // One pixel of at least 13, about 5 percent of 255, makes the whole glyph count as shown.
        if (std::any_of(row + left, row + right, [](uint8_t value) { return value >= e_least_visible; }))
            return false;
    }
    return true;
}

}  // namespace vnx::PDF
