#pragma once

#include <vector>

#include "Common/UString.h"
#include "PDFCtrlWX/Dialogs/Actions/ActionList.h"

class wxWindow;

namespace vnx::PDF {

class DialogView;
class ShownDoc;

// They show editors over `parent`. Hold no document lock. Once the viewer shows another document, they change nothing.

/// Lets the user describe an action, and appends it to those that the trigger starts.
void ChooseAndCreateAction(DialogView& view, wxWindow& parent, const Annot& annot, int trigger, ActionKind kind);
/// Lets the user change an action that is there.
void ChooseAndUpdateAction(DialogView& view, wxWindow& parent, const Annot& annot, const ActionPlace& place);

// These return whether the user has agreed.

bool AskForScript(wxWindow& parent, wxString& script);
/// As positions in `ListFieldNames`.
bool AskForFields(wxWindow& parent, const ShownDoc& doc, const wxString& caption, std::vector<int>& indices);

}  // namespace vnx::PDF
