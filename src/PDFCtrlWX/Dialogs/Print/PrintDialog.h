#pragma once

namespace vnx::PDF {

class DialogView;

/// Prints the document on display as the user wants it. He sees each sheet before.
void ShowPrintDialog(DialogView& view);

}  // namespace vnx::PDF
