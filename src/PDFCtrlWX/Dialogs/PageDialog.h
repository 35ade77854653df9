#pragma once

#include <wx/dialog.h>

#include <memory>

#include "Common/UString.h"
#include "PDF/Pages/PageUtility.h"
#include "PDFCtrlWX/Dialogs/DialogView.h"
#include "PDFCtrlWX/Dialogs/PageRange.h"

namespace vnx::PDF {

/// A dialog that changes pages of the document on display.
///
/// Derived dialogs build their controls, and fill in the steps. The document is locked while a step works with it, and
/// never while something is shown.
class PageDialog : public wxDialog {
public:
    /// Shows the dialog until its work is done, or the user has cancelled it. What goes wrong with the document itself
    /// is thrown.
    void Apply();

protected:
    /// What keeps a step from being done, for the user to read.
    struct Refusal {
        wxString m_text;  ///< Empty: nothing does.
        wxString m_caption = "Error!";
    };

    PageDialog(DialogView& view, const char* title, bool is_resizable = true);
    /// Below all controls. The dialog gets its size by it.
    void AddButtons(int default_button = wxID_OK);

    // ---- The steps

    /// Fills the controls. If it refuses, the dialog isn't shown.
    virtual Refusal Fill(PDFDoc& doc) = 0;
    /// Reads the controls into `m_pages` and members of the dialog's own. It is called again before the change.
    virtual Refusal Read(PDFDoc& doc) = 0;
    /// Empty: nothing to ask.
    virtual wxString GetQuestion() const = 0;
    /// Returns whether all is done. Otherwise the dialog is shown again. By default, it calls `Change`.
    virtual bool Perform();
    /// Only a change that left the document alone may be refused.
    virtual Refusal Change(PDFDoc& doc) = 0;

    wxWindow& GetOwner() const { return m_view.GetWindow(); }
    void Tell(const Refusal& refusal) const;

    static Refusal RefusePages() { return {no_pages_text}; }

    DialogView& m_view;
    const ShownDoc m_shown;
    bool m_asks_yes_or_no = false;  ///< Rather than for "OK" or "Cancel".
    SortedPageList m_pages;         ///< That the user has chosen, of the document or of the one to take pages from.

private:
    /// Whether the choice makes sense, and the user is sure of it.
    bool Accept();
};

/// The file to take pages from: `name`, or what the user chooses. Null when there is none that lets us.
std::unique_ptr<PDFDoc> OpenPageSource(DialogView& view, const UString& name, const char* prompt, const char* failure);

/// The last component.
wxString GetShownName(const PDFDoc& doc);

}  // namespace vnx::PDF
