#pragma once

#include <span>
#include <string>
#include <vector>

#include "DLA/Grouping.h"
#include "DLA/Regions/TextRegions.h"

/// What stands at the top and bottom of the pages and isn't part of their text. Page numbers are lines there that read
/// the same on other pages but for a number, running heads those that read the same.
namespace vnx::DLA {

/// What pages are compared by. It stays as it was when their lines change.
struct PageLine {
    uint32_t id;
    CommonRect box;
    std::u16string text;
};

/// From above.
std::vector<PageLine> ListPageLines(const Grouping<TextSegment>& lines);

struct OtherPage {
    const std::vector<PageLine>& lines;
    CommonRect box;
    bool is_later;
};

/// The ids of the lines that make up the page's number, with short texts beside it. `page_box` is what the page shows.
std::vector<uint32_t> FindPageNumbers(const std::vector<PageLine>& lines, std::span<const OtherPage> other_pages,
                                      const CommonRect& page_box);

/// The ids of running heads and feet that an earlier page has, too: the first of them stays. `numbers` are the ids of
/// the page's number.
std::vector<uint32_t> FindRunningHeads(const std::vector<PageLine>& lines, std::span<const OtherPage> other_pages,
                                       const CommonRect& page_box, std::span<const uint32_t> numbers);

}  // namespace vnx::DLA
