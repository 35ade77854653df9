#pragma once

#include <span>
#include <string>
#include <vector>

#include "DLA/Grouping.h"
#include "DLA/Regions/TextRegions.h"

/// Page numbers are lines at the top or bottom of a page that read the same on other pages but for a number. All else
/// that repeats stays: nothing tells a running head from the sender of four invoices in one file.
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

/// The ids of the lines that make up the page's number, with short texts beside it that other pages have, too.
/// `page_box` is what the page shows, `page_number` its place in the document: "Lesson 3" may number a page, "Invoice
/// 2041" hardly.
std::vector<uint32_t> FindPageNumbers(const std::vector<PageLine>& lines, std::span<const OtherPage> other_pages,
                                      const CommonRect& page_box, int page_number);

}  // namespace vnx::DLA
