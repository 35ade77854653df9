#pragma once

#include "DLA/Regions/TextRegions.h"
#include "PDF/Page.h"

namespace vnx::DLA {

/// A PNG file that shows a piece of a page, turned so that most of the page's text, which runs at `rotation`, is
/// upright.
std::vector<uint8_t> MakeCutoutFile(const Cutout& cutout, const PDF::Page& page, double rotation, uint64_t max_pixels);

}  // namespace vnx::DLA
