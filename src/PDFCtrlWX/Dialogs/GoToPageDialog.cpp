#include "PDFCtrlWX/Dialogs/GoToPageDialog.h"

#include <wx/intl.h>
#include <wx/sizer.h>
#include <wx/spinctrl.h>
#include <wx/stattext.h>

#include "PDFCtrlWX/Dialogs/Rows.h"

namespace vnx::PDF {

GoToPageDialog::GoToPageDialog(wxWindow& parent, int page, int page_count)
    : wxDialog(&parent, wxID_ANY, _("Go to page"), wxDefaultPosition, wxDefaultSize,
               wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER) {
    wxStaticText* const label = AddLabel(*this, "Page");
    m_page = AddSpin(*this);
    m_page->SetRange(1, page_count);
    m_page->SetValue(page);
    auto* const count = new wxStaticText(this, wxID_ANY, wxString::Format(_("of %d pages"), page_count));

    auto* const sizer = new wxBoxSizer(wxVERTICAL);
    AddRow(*sizer, {label, m_page, count});
    sizer->Add(CreateButtonSizer(wxOK | wxCANCEL), wxSizerFlags().Expand().Border(wxALL, 10));
    SetSizerAndFit(sizer);
    Centre();
    m_page->SetFocus();
}

int GoToPageDialog::GetPage() const { return m_page->GetValue(); }

}  // namespace vnx::PDF
