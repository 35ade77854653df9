#pragma once

#include <functional>

class wxString;
class wxWindow;

namespace vnx::PDF {

class PDFDoc;

/// Security handlers take UTF-8. Some old files were made with the password as a PDF string.
bool OpenWithPassword(PDFDoc& doc, const wxString& typed);

/// Opens an encrypted document: with the password at hand, or else with what the user types, three times at most.
bool InitSecurityWithPrompt(PDFDoc& doc, const char* password, wxWindow& parent, bool allow_prompt);
/// Asks until `opens` returns true for what the user types, three times at most.
bool AskForPassword(wxWindow& parent, const std::function<bool(const wxString& password)>& opens);

}  // namespace vnx::PDF
