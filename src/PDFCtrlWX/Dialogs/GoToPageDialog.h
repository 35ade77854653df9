#pragma once

#include <wx/dialog.h>

class wxSpinCtrl;

namespace vnx::PDF {

/// Asks for the number of a page.
class GoToPageDialog : public wxDialog {
public:
    GoToPageDialog(wxWindow& parent, int page, int page_count);

    int GetPage() const;

private:
    wxSpinCtrl* m_page;
};

}  // namespace vnx::PDF
