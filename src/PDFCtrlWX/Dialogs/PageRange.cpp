#include "PDFCtrlWX/Dialogs/PageRange.h"

#include "Common/Exception.h"

namespace vnx::PDF {

namespace {

OrderedPageList ReadPageList(const std::string& text, int page_count) {
    OrderedPageList pages;
    if (text.find_first_not_of("0123456789,- ") != text.npos)
        return pages;
    try {
        ParsePages(text, pages, page_count);
    } catch (const Common::Exception&) {
        pages.clear();
    }
    return pages;
}

const char* GetSubsetName(PageSet::Filter subset) {
    return subset == PageSet::e_even ? "even" : subset == PageSet::e_odd ? "odd" : "";
}

/// A question has room for the beginning.
wxString Shorten(const wxString& text) {
    constexpr size_t most = 80;
    return text.length() <= most ? text : text.Left(text.find_last_of(", ", most) + 1).Trim() + " ...";
}

}  // namespace

SortedPageList PageRange::GetPages(int page_count) const {
    const OrderedPageList pages = GetPagesInOrder(page_count);
    return {pages.begin(), pages.end()};
}

OrderedPageList PageRange::GetPagesInOrder(int page_count) const {
    OrderedPageList pages;
    if (m_kind == e_all)
        AppendPageRange(pages, 1, page_count);
    else if (m_kind == e_from_to)
        AppendPageRange(pages, m_first, std::min(m_last, page_count));
    else if (m_kind == e_list)
        pages = ReadPageList(m_text.utf8_string(), page_count);
    FilterPageList(pages, m_subset);
    return pages;
}

wxString PageRange::Describe() const {
    const wxString subset = GetSubsetName(m_subset);
    const wxString start = subset.empty() ? wxString() : subset + " ";
    if (m_kind == e_all)
        return "all " + start + "pages";
    if (m_kind == e_list)
        return start + (subset.empty() ? "pages " : "pages in ") + Shorten(m_text);
    if (m_first == m_last)
        return start + wxString::Format(subset.empty() ? "page %d" : "page in %d", m_first);
    return start + wxString::Format(subset.empty() ? "pages %d to %d" : "pages from %d to %d", m_first, m_last);
}

wxString PageRange::AskWhetherTo(const wxString& action, const SortedPageList& pages,
                                 const wxString& orientation) const {
    const wxString start = "Are you sure you want to " + action;
    if (pages.size() == 1)
        return start + wxString::Format(" page %d?", *pages.begin());

    wxString filter = GetSubsetName(m_subset);
    if (!filter.empty() && !orientation.empty())
        filter += ", ";
    filter += orientation;
    const bool has_filter = !filter.empty();
    const wxString chosen = start + (has_filter ? " all " + filter + " pages" : wxString(" "));
    if (m_kind == e_all)
        return chosen + (has_filter ? "?" : "all pages?");
    if (m_kind == e_list)
        return chosen + (has_filter ? " in " : "pages ") + Shorten(m_text) + "?";
    return chosen + wxString::Format(has_filter ? " from %d to %d?" : "pages %d to %d?", m_first, m_last);
}

wxString DescribePageCount(int page_count) {
    return wxString::Format(page_count == 1 ? "of %d page" : "of %d pages", page_count);
}

}  // namespace vnx::PDF
