#pragma once

#include <map>
#include <string>
#include <vector>

#include "DLA/PageStore.h"

namespace vnx::DLA {

/// A rectangle of a page, in page space, as square annotations tell other programs of it.
struct SquareRecord {
    CommonRect rect;
    RegionColor color;
    std::string subject, title;  ///< UTF-8.
};

struct SquareRegionSet {
    std::map<int, std::vector<SquareRecord>> pages;  ///< 0 is the first.
    UString file_reference;                          ///< The document that they belong to.
};

/// A red square for each table, with its rows and columns as title ("3,4"), and a blue one without a title for each
/// line of its header cells.
void AddTableSquares(const PageStore& page, int page_index, SquareRegionSet& squares);

std::string MakeXfdf(const SquareRegionSet& squares);

}  // namespace vnx::DLA
