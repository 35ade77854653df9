#pragma once

#include "PDF/OCG/Context.h"
#include "PDF/Page.h"

namespace vnx::PDF {

/// Whether an image of the page that is drawn in bands of so many rows is the same as when it is drawn at once, and
/// takes hardly longer although each band reads the page anew.
bool CanDrawInBands(const Page& page, OCG::Context* layers, const Common::Matrix2D& to_pixels, int band_height);

}  // namespace vnx::PDF
