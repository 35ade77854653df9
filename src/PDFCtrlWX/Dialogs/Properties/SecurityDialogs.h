#pragma once

#include <wx/dialog.h>

#include "PDFCtrlWX/Dialogs/Properties/DocumentPropertyData.h"

class wxSizer;

namespace vnx::PDF {

/// Asks for the owner's password. `password` is what was typed last, and becomes what is typed now.
class PasswordDialog : public wxDialog {
public:
    PasswordDialog(wxWindow& parent, wxString& password);
};

/// Edits the security settings of a protected document, or of one that is to be protected.
class DocumentSecurityDialog : public wxDialog {
public:
    /// `data` changes when the user agrees.
    DocumentSecurityDialog(wxWindow& parent, DocumentPropertyData& data, const DocumentPropertyData& loaded);

    bool TransferDataFromWindow() override;

private:
    void AddPassword(wxSizer& group, const char* condition, const char* label, bool& is_required, wxString& password);

    DocumentPropertyData& m_data;
    const DocumentPropertyData& m_loaded;
    DocumentPropertyData m_edited;
};

}  // namespace vnx::PDF
