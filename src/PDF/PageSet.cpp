#include "PDF/PageSet.h"

#include <algorithm>
#include <iterator>

#include "Common/Exception.h"
#include "Common/Limits.h"

namespace vnx::PDF {

void PageSet::AddPage(int one_page) {
    VNX_CHECK(one_page != 0, "Page numbers can't be equal to zero");
    m_pages.push_back(one_page);
}

void PageSet::AddRange(int range_start, int range_end, Filter filter) {
    using Common::Limits::e_max_pages;
    for (int page = std::max(range_start, -e_max_pages); page <= std::min(range_end, e_max_pages); ++page)
        if (filter == e_all || filter == (page % 2 == 0 ? e_even : e_odd))
            AddPage(page);
}

std::vector<int> PageSet::GetSortedPages() const {
    std::vector<int> pages = m_pages;
    std::ranges::sort(pages);
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    return pages;
}

PageSet PageSet::FilterByPageCount(int page_count) const {
    PageSet existing;
    std::ranges::copy_if(m_pages, std::back_inserter(existing.m_pages),
                         [page_count](int page) { return page >= 1 && page <= page_count; });
    return existing;
}

}  // namespace vnx::PDF
