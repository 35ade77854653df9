#pragma once

#include "PDF/Page.h"

namespace vnx::PDF {

/// The annotation of a page that comes closest to a point of page space, within `tolerance`; of two that both lie under
/// it, the upper one. What is only an outline is hit near its lines, which count as at least `min_width` wide.
SDF::Obj* FindAnnotAt(const Page& page, Point point, double tolerance, double min_width);

}  // namespace vnx::PDF
