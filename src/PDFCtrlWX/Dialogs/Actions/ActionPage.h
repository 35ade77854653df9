#pragma once

#include <wx/panel.h>

#include "PDF/Annot.h"
#include "PDFCtrlWX/Dialogs/Actions/ActionList.h"
#include "PDFCtrlWX/Dialogs/DialogView.h"

class wxButton;
class wxTreeCtrl;
class wxTreeItemId;

namespace vnx::PDF {

/// The page of a property dialog that shows the actions of a link or a form field, and changes them. It changes the
/// document at once, whatever ends the dialog.
class ActionPage : public wxPanel {
public:
    ActionPage(wxWindow& parent, DialogView& view, const Annot& annot);

    /// Shows what the annotation has now.
    void FillActionTree();

    // What the buttons do. They do nothing once the viewer shows another document.

    /// Lets the user describe an action of that kind, and appends it to those of the trigger.
    void AddAction(int trigger, ActionKind kind);
    // For the action, or all actions of the trigger, that is selected in the tree.
    void MoveActionUp();
    void MoveActionDown();
    void EditAction();
    void DeleteAction();

    wxTreeCtrl& GetActionTree() const { return *m_tree; }

private:
    void UpdateActionButtons();
    /// None for what only describes an action, and for no item.
    std::optional<ActionPlace> GetPlace(const wxTreeItemId& item) const;
    void MoveUp(const wxTreeItemId& item);

    DialogView& m_view;
    const ShownDoc m_doc;
    Annot m_annot;
    wxTreeCtrl* m_tree;
    wxButton *m_up, *m_down, *m_edit, *m_delete;
};

}  // namespace vnx::PDF
