#pragma once

#include <wx/string.h>

#include "PDF/PageSet.h"
#include "PDF/Pages/PageUtility.h"

namespace vnx::PDF {

/// The pages that a user has chosen in a dialog.
struct PageRange {
    enum Kind { e_none, e_all, e_from_to, e_list };

    /// Empty when the text makes no sense, or the document has none of the pages.
    SortedPageList GetPages(int page_count) const;
    /// The same, in the order given and with duplicates.
    OrderedPageList GetPagesInOrder(int page_count) const;
    /// For questions, such as "even pages from 3 to 8".
    wxString Describe() const;
    /// "Are you sure you want to rotate all even, portrait pages from 3 to 8?" `pages` are those that are left of the
    /// choice, `orientation` is "portrait", "landscape" or empty.
    wxString AskWhetherTo(const wxString& action, const SortedPageList& pages, const wxString& orientation = {}) const;

    Kind m_kind = e_none;
    int m_first = 1, m_last = 1;
    wxString m_text;  ///< Such as "1-3, 5".
    PageSet::Filter m_subset = PageSet::e_all;
};

/// What the user reads when nothing is left of the choice.
constexpr const char* no_pages_text = "Please enter a valid page range";

/// "of 12 pages"
wxString DescribePageCount(int page_count);

}  // namespace vnx::PDF
