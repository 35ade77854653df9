#pragma once

#include "PDF/Page.h"

namespace vnx::PDF {

/// The box that is drawn when `wanted` is asked for: a crop box that lies beside the media counts as absent.
inline Page::Box GetDrawnBox(const Page& page, Page::Box wanted) {
    const CommonRect box = page.GetBox(wanted).Normalized(), media = page.GetBox(Page::e_media).Normalized();
    const bool is_beside = box.x1 >= media.x2 || box.x2 <= media.x1 || box.y1 >= media.y2 || box.y2 <= media.y1;
    return is_beside && box.Width() > 0 ? Page::e_media : wanted;
}

/// For outputs that state how large a page is on paper. A size that no page can have counts as absent.
inline double GetPointsPerUnit(const Page& page) {
    constexpr double e_most = 75'000;
    const double size = page.GetUserUnitSize();
    return size > 0 && size <= e_most ? size : 1;
}

}  // namespace vnx::PDF
