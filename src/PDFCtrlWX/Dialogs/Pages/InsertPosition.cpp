#include "PDFCtrlWX/Dialogs/Pages/InsertPosition.h"

#include <wx/radiobut.h>
#include <wx/spinctrl.h>
#include <wx/stattext.h>

#include "PDFCtrlWX/Dialogs/PageRange.h"
#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Dialogs/Validators.h"

namespace vnx::PDF {

InsertPosition::InsertPosition(wxWindow& parent, wxSizer& sizer) {
    m_beginning = AddRadio(parent, "Be&ginning of the document", true);
    AddRow(sizer, {m_beginning});
    m_end = AddRadio(parent, "&End of the document");
    AddRow(sizer, {m_end});
    m_before = AddRadio(parent, "&Before page");
    m_before_page = AddSpin(parent);
    m_before_count = AddLabel(parent, "of 9999999 pages");
    AddRow(sizer, {m_before, m_before_page, m_before_count});
    m_after = AddRadio(parent, "&After page");
    m_after_page = AddSpin(parent);
    m_after_count = AddLabel(parent, "of 9999999 pages");
    AddRow(sizer, {m_after, m_after_page, m_after_count});

    m_before->SetValue(true);
    for (wxRadioButton* button : {m_beginning, m_end, m_before, m_after})
        button->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { Update(); });
    Update();
}

void InsertPosition::SetPageCount(int page_count, int current_page) {
    SetSpinRange(*m_before_page, *m_after_page, 1, std::max(page_count, 1));
    m_before_page->SetValue(current_page);
    m_after_page->SetValue(current_page);
    m_before_count->SetLabelText(DescribePageCount(page_count));
    m_after_count->SetLabelText(DescribePageCount(page_count));
    if (page_count <= 1) {
        m_before->Disable();
        m_after->Disable();
        m_beginning->SetValue(true);
        Update();
    }
}

void InsertPosition::Update() {
    m_before_page->Enable(m_before->GetValue());
    m_before_count->Enable(m_before->GetValue());
    m_after_page->Enable(m_after->GetValue());
    m_after_count->Enable(m_after->GetValue());
}

int InsertPosition::Get(int page_count) const {
    return m_beginning->GetValue() ? 1
           : m_end->GetValue()     ? page_count + 1
           : m_before->GetValue()  ? m_before_page->GetValue()
                                   : m_after_page->GetValue() + 1;
}

wxString InsertPosition::Describe() const {
    if (m_beginning->GetValue())
        return "at begining of document";
    if (m_end->GetValue())
        return "at end of document";
    return m_before->GetValue() ? wxString::Format("before page %d", m_before_page->GetValue())
                                : wxString::Format("after page %d", m_after_page->GetValue());
}

}  // namespace vnx::PDF
