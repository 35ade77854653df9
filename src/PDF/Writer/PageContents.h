#pragma once

#include <cstddef>

#include "PDF/Page.h"

namespace vnx::PDF {

/// The page's content as an array of streams that is the page's own, and so can be edited.
/// An indirect array may be that of other pages too.
SDF::Obj* MakeOwnContentsArray(const Page& page);

/// How many "q" the page's content leaves without their "Q".
size_t CountOpenGroups(const Page& page);

}  // namespace vnx::PDF
