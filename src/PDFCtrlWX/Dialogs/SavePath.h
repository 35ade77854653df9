#pragma once

class wxFileDialog;
class wxString;
class wxWindow;

namespace vnx::PDF {

/// Where a PDF file shall be saved, with ".pdf" at its end. Empty when the user has changed their mind. The dialog is
/// one that asks before a file is replaced.
wxString AskForPath(wxFileDialog& chooser, wxWindow& owner);

}  // namespace vnx::PDF
