#pragma once

#include "Common/UString.h"

namespace vnx::PDF {

class DialogView;

// Each shows a dialog that changes pages of the document on display, and returns when the user has done with it.
// Without a document, or the right to do it, there is none. Errors of the document are thrown.

void RunDeletePagesDialog(DialogView& view);
/// Without a name, the user chooses the file to take pages from.
void RunInsertPagesDialog(DialogView& view, const UString& source_name = {});
void RunInsertBlankPagesDialog(DialogView& view);
void RunReplacePagesDialog(DialogView& view, const UString& source_name = {});
void RunRotatePagesDialog(DialogView& view);
/// Copies pages to a new file.
void RunExtractPagesDialog(DialogView& view);
void RunCropPagesDialog(DialogView& view);

}  // namespace vnx::PDF
