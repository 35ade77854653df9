#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>

#include "PDF/Highlights.h"
#include "PDF/Text/Selection/SinglePageTextSelection.h"

namespace vnx::PDF {

/// The selected text of a whole document, page by page. It keeps the extracted text of some pages for the next
/// gesture, and frees that of others when a selection grows long. It has no lock. Pages count from 1.
class VNX_API TextSelectionData {
public:
    using PagePtr = std::shared_ptr<SinglePageTextSelection>;

    /// `keep_limit` pages keep their text after Clear, and `text_limit` pages while they are selected.
    explicit TextSelectionData(int keep_limit = 8, int text_limit = 15, bool right_to_left = false)
        : m_keep_limit(keep_limit), m_text_limit(text_limit), m_is_right_to_left(right_to_left) {}

    /// A change clears the selection.
    void SetRightToLeft(bool right_to_left);

    // As in SinglePageTextSelection; other pages stay selected. With `release`, the page's text is freed at once.

    bool SelectRect(const CommonRect& rect, const Page& page, int page_num, bool html, bool whole_line = false,
                    bool release = false);
    bool SelectStructural(Point from, Point to, const Page& page, int page_num, bool html, bool release = false);
    bool SelectToPageEdge(Point from, const Page& page, bool to_end, bool html);
    void AddQuad(const QuadPoint& quad, const UString& text, const Page& page);

    /// Replaces the selection. Returns the first run, to which a viewer may scroll; none if nothing is selected.
    std::optional<Highlights::Run> SelectHighlights(const PDFDoc& doc, const Highlights& highlights, bool html);

    void Clear();
    /// Takes all other pages out of the selection.
    void KeepPages(int first_page, int last_page);

    /// -1 when nothing is selected.
    int GetStartPage() const { return m_selected.empty() ? -1 : m_selected.begin()->first; }
    int GetEndPage() const { return m_selected.empty() ? -1 : m_selected.rbegin()->first; }
    bool HasPage(int page_num) const { return m_selected.contains(page_num); }

    /// Empty for a page that is not selected.
    const std::vector<QuadPoint>& GetQuads(int page_num) const { return GetSelection(page_num).quads; }
    const std::u16string& GetText(int page_num) const { return GetSelection(page_num).text; }
    const std::string& GetHtml(int page_num) const { return GetSelection(page_num).html; }

    /// A flag of the owner's on a selected page.
    void SetPageMark(int page_num, bool mark);
    bool GetPageMark(int page_num) const;

    /// Null unless the page is selected.
    PagePtr FindPage(int page_num) const;
    /// An empty selection for the page, with its text if that was kept.
    PagePtr GetOrCreatePage(int page_num);
    /// Throws if its page is selected already.
    void InsertPage(PagePtr selection);
    /// Of the selected pages other than this one; the earlier of two. Null if there is none.
    PagePtr FarthestPage(int page_num) const;

private:
    template <class Select>
    bool SelectOnPage(int page_num, Select select);
    void LimitText(int page_num, bool release);
    void AddRun(const Highlights::Run& run, bool html);
    const Selection& GetSelection(int page_num) const;

    int m_keep_limit, m_text_limit;
    bool m_is_right_to_left;
    std::map<int, PagePtr> m_selected;
    std::set<int> m_with_text;      // of those
    std::map<int, PagePtr> m_kept;  // all that were used since the last Clear, and some from before
};

}  // namespace vnx::PDF
