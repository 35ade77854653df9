#pragma once

#include <cstddef>
#include <string>

#include "PDF/Page.h"

namespace vnx::PDF {

/// The page's content as an array of streams that is the page's own, and so can be edited.
/// An indirect array may be that of other pages too.
SDF::Obj* MakeOwnContentsArray(const Page& page);

/// How many "q" of some content lack their "Q", and how many "Q" have nothing to end.
struct UnpairedGroups {
    size_t open = 0, stray = 0;
    /// Ends the string, array or dictionary that damaged content leaves open: most viewers would take all that follows
    /// for a part of it.
    std::string missing_end;
};
UnpairedGroups CountUnpairedGroups(const Page& page);

struct JoinedContent {
    std::string text;
    size_t open_groups = 0;
};
/// All streams in one, without stray "Q": viewers pass over them, but within another group they would end that.
JoinedContent JoinPageContents(const Page& page);

}  // namespace vnx::PDF
