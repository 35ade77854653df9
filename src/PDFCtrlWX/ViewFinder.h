#pragma once

#include <deque>

#include "PDF/PDFView.h"

namespace vnx::PDF {

class FindTextDialog;
class PDFViewWX;

/// Finds text and pages in a view for its user.
class ViewFinder {
public:
    explicit ViewFinder(PDFViewWX& view);

    void OpenFindDialog();
    /// Looks for the same text again.
    void FindNext();
    void GoToPage();

    // The view tells it of every search, also of the host's.

    void OnSearchBegins();
    /// The host's procedure gets each result when the view has dealt with it.
    void SetFindTextProc(PDFView::FindTextProc proc, void* data) { m_host_proc = proc, m_host_data = data; }

private:
    struct Search {
        int m_doc_count;
        bool m_is_users = false;  ///< And not the host's, who may see to the result himself.
        bool m_is_cancelled = false;
    };

    void Cancel();
    void OnFound(bool found, const PDFView::Selection& match);
    /// Whether the host deals with the result.
    bool TellHost(bool outcome) const;

    PDFViewWX& m_view;
    FindTextDialog* m_dialog = nullptr;  ///< Belongs to the view's window.
    bool m_is_going_to_page = false;
    std::deque<Search> m_searches;  ///< Those that the engine hasn't answered yet, in its order.
    PDFView::FindTextProc m_host_proc = nullptr;
    void* m_host_data = nullptr;
};

}  // namespace vnx::PDF
