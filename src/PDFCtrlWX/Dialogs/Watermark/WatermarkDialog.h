#pragma once

namespace vnx::PDF {

class DialogView;

/// Shows a dialog that puts a text, a picture or a page onto pages of the document on display.
void RunAddWatermarkDialog(DialogView& view);
/// Deletes what such dialogs have put there, if the user agrees.
void RemoveWatermarks(DialogView& view);

}  // namespace vnx::PDF
