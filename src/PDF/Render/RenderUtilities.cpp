#include "PDF/Render/RenderUtilities.h"

#include <algorithm>
#include <cmath>

#include "Common/Numeric.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/FormXObj.h"
#include "PDF/Geometry/PathBounds.h"

namespace vnx::PDF {
namespace {

constexpr int e_rgb_channels = 4;
constexpr int e_cmyk_channels = 5;

void AddPartOf(const CommonRect& area, const CommonRect& band, std::vector<PixelRect>& rects) {
    CommonRect part;
    if (!(band.x1 < band.x2 && band.y1 < band.y2) || !part.IntersectRect(area, band))
        return;
    const int x = Common::SaturateCast<int>(std::floor(part.x1)), y = Common::SaturateCast<int>(std::floor(part.y1));
    rects.push_back(
        {x, y, Common::SaturateCast<int>(std::ceil(part.x2)) - x, Common::SaturateCast<int>(std::ceil(part.y2)) - y});
}

}  // namespace

int GetBlendingModel(const ColorSpace& space, bool overprint) {
    const ColorSpace::Type type = space.GetType();
    const bool is_cmyk = type == ColorSpace::e_device_cmyk || (overprint && type != ColorSpace::e_device_rgb);
    return is_cmyk ? e_cmyk_channels : e_rgb_channels;
}

int GetPageBlendingModel(const SDF::Obj* page_dict, bool overprint) {
    // A page has its group under the same key as a form.
    return FormXObj(const_cast<SDF::Obj*>(page_dict))
        .GetGroupChannelCount(overprint ? e_cmyk_channels : e_rgb_channels);
}

int ValidateBitsPerComponent(int bpc) { return bpc >= 0 && bpc <= 16 && (bpc & (bpc - 1)) == 0 ? bpc : -16; }

std::vector<PixelRect> GetPostProcessRects(const Common::Matrix2D& device_matrix, int width, int height,
                                           const CommonRect* page_box, const PixelMargins* margins,
                                           const CommonRect* clip) {
    const CommonRect buffer(0, 0, width, height);
    CommonRect area = buffer;
    if (page_box && !area.IntersectRect(buffer, TransformRectBBox(device_matrix, *page_box)))
        return {};
    if (clip && !area.IntersectRect(CommonRect(area), {clip->x1 + 1, clip->y1 + 1, clip->x2, clip->y2}))
        return {};

    std::vector<PixelRect> rects;
    if (!margins) {
        AddPartOf(area, buffer, rects);
        return rects;
    }
    const auto whole = [](double margin) { return std::max(std::trunc(margin), 0.0); };
    const double left = whole(margins->left), right = std::max(left, width - whole(margins->right));
    const double top = whole(margins->top), bottom = std::max(top, height - whole(margins->bottom));
    AddPartOf(area, {0, 0, left, buffer.y2}, rects);
    AddPartOf(area, {right, 0, buffer.x2, buffer.y2}, rects);
    AddPartOf(area, {left, 0, right, top}, rects);
    AddPartOf(area, {left, bottom, right, buffer.y2}, rects);
    return rects;
}

}  // namespace vnx::PDF
