#pragma once

namespace vnx::PDF {

class DialogView;

/// Shows the properties of the document on display, and stores what the user changes.
void ShowDocumentProperties(DialogView& view);

}  // namespace vnx::PDF
