#pragma once

#include "PDF/Page.h"

namespace vnx::PDF {

/// The box that is drawn when `wanted` is asked for: a crop box that lies beside the media counts as absent.
inline Page::Box GetDrawnBox(const Page& page, Page::Box wanted) {
    const CommonRect box = page.GetBox(wanted).Normalized(), media = page.GetBox(Page::e_media).Normalized();
    const bool is_beside = box.x1 >= media.x2 || box.x2 <= media.x1 || box.y1 >= media.y2 || box.y2 <= media.y1;
    return is_beside && box.Width() > 0 ? Page::e_media : wanted;
}

}  // namespace vnx::PDF
