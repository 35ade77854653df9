#pragma once

#include <span>
#include <vector>

#include "DLA/Regions/TextRegions.h"

/// Columns may stand as close as words: then blanks stand above each other in nearly all rows.
namespace vnx::DLA {

/// The words of a row, from left to right.
using RowWords = std::vector<TextNode*>;

/// Where hardly a row has a word.
struct ColumnGap {
    double left, right;
    size_t near_count = 0;   ///< Rows where it is hardly wider than a blank.
    bool is_narrow = false;  ///< These are many.

    double GetMiddle() const { return (left + right) / 2; }
};

/// What a row leaves of blanks that others share, where more than `min_width` is left.
std::vector<ColumnGap> CutBlanks(std::span<const ColumnGap> gaps, std::span<const TextNode* const> row,
                                 double min_width);

/// Those with different texts on both sides, in most rows.
std::vector<ColumnGap> FindCloseColumns(std::span<const RowWords> rows);

/// Where a row has to be cut between its cells. Nowhere if a word stands in one of the gaps, as those of titles do.
/// `right` is the edge of the table.
std::vector<double> FindCuts(const RowWords& row, std::span<const ColumnGap> gaps, double right);

/// Where a line of heads has to be cut, so that each stands above its column. Nowhere if a head belongs to several.
/// `left` and `right` are the edges of the table.
std::vector<double> FindHeadCuts(const RowWords& heads, std::span<const ColumnGap> gaps, double left, double right);

/// What a row is among rows of text, some of them with columns.
struct ListingRow {
    std::vector<double> cuts;  ///< Between its cells, from left to right.
    bool is_in_listing = false;
};

/// Finds listings and statistics of three columns or more in the rows of a block, which are ordered from below. Empty
/// where there are none.
std::vector<ListingRow> FindListings(std::span<const RowWords> rows);

}  // namespace vnx::DLA
