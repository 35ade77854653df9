#pragma once

#include <wx/string.h>

class wxRadioButton;
class wxSizer;
class wxSpinCtrl;
class wxStaticText;
class wxWindow;

namespace vnx::PDF {

/// The controls that say where new pages go, one below the other. They belong to their window.
class InsertPosition {
public:
    InsertPosition(wxWindow& parent, wxSizer& sizer);
    InsertPosition(const InsertPosition&) = delete;

    void SetPageCount(int page_count, int current_page);
    /// The page before which new ones go. It may lie behind the last one.
    int Get(int page_count) const;
    /// "before page 3"
    wxString Describe() const;

private:
    void Update();

    wxRadioButton *m_beginning, *m_end, *m_before, *m_after;
    wxSpinCtrl *m_before_page, *m_after_page;
    wxStaticText *m_before_count, *m_after_count;
};

}  // namespace vnx::PDF
