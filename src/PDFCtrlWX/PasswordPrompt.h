#pragma once

class wxWindow;

namespace vnx::PDF {

class PDFDoc;

/// Opens an encrypted document: with the password at hand, or else with what the user types, three times at most.
bool InitSecurityWithPrompt(PDFDoc& doc, const char* password, wxWindow& parent, bool allow_prompt);

}  // namespace vnx::PDF
