#pragma once

#include <wx/string.h>

#include "PDFCtrlWX/Dialogs/PageRange.h"

class wxChoice;
class wxRadioButton;
class wxSizer;
class wxSpinCtrl;
class wxStaticText;
class wxTextCtrl;
class wxWindow;

namespace vnx::PDF {

/// The controls for a PageRange, one below the other. They belong to their window.
class PageRangeControls {
public:
    /// Without a label for all pages or for the subset, the user can't choose that.
    PageRangeControls(wxWindow& parent, wxSizer& sizer, const char* all_label, const char* subset_label);
    PageRangeControls(const PageRangeControls&) = delete;

    /// The two pages are those that "from" and "to" start with.
    void SetPageCount(int page_count, int first, int last);
    void Choose(PageRange::Kind kind);
    /// Nothing but all pages can be chosen.
    void AllowOnlyAll();

    PageRange Read() const;
    /// The pages that the user has chosen. When there are none, the text is selected for another try.
    SortedPageList ReadPages(int page_count);

private:
    void Update();

    wxRadioButton* m_all = nullptr;
    wxRadioButton *m_range, *m_list;
    wxSpinCtrl *m_from, *m_to;
    wxStaticText *m_to_label, *m_count, *m_hint;
    wxTextCtrl* m_text;
    wxChoice* m_subset = nullptr;
};

/// Keeps the first page at or before the last one, whichever the user moves.
void KeepInOrder(wxSpinCtrl& from, wxSpinCtrl& to);

}  // namespace vnx::PDF
