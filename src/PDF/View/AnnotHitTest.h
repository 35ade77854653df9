#pragma once

#include "PDF/Page.h"

namespace vnx::PDF {

namespace OCG {
class Context;
}

/// The annotation that shows on a page and comes closest to a point of page space, within `tolerance`; of two that both
/// lie under it, the upper one. What is only an outline is hit near its lines, which count as at least `min_width`
/// wide.
SDF::Obj* FindAnnotAt(const Page& page, Point point, double tolerance, double min_width, const OCG::Context* layers);

}  // namespace vnx::PDF
