#pragma once

#include "PDF/Page.h"

namespace vnx::PDF {

/// A new form XObject in the page's document that draws the page and its annotations, but for those that are
/// shown neither on the screen nor on paper. It shows the page as displayed, with the lower left corner at the origin.
SDF::Obj* CreateFormFromPage(const Page& page);

}  // namespace vnx::PDF
