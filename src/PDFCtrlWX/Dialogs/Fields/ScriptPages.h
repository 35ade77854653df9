#pragma once

#include "PDFCtrlWX/Dialogs/PropertyDialog.h"

class wxString;

namespace vnx::PDF {

class ShownDoc;

// The pages for a field's scripts.

void AddFormatPage(WidgetPropDialog& dialog);
void AddValidatePage(WidgetPropDialog& dialog);
/// `doc` must outlive the dialog.
void AddCalculatePage(WidgetPropDialog& dialog, const ShownDoc& doc);
void AddSelectionChangePage(WidgetPropDialog& dialog);

// What formats make of an example. The positions are those of `WidgetDialogData`.

wxString MakeNumberExample(int decimals, int separator, int currency, bool is_in_front, bool in_parentheses,
                           bool in_red);
wxString MakePercentExample(int decimals, int separator);

}  // namespace vnx::PDF
