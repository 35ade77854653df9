#include "PDFCtrlWX/Dialogs/Actions/ActionPage.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/statbox.h>
#include <wx/stattext.h>
#include <wx/treectrl.h>

#include "PDF/Annots/ActionChain.h"
#include "PDFCtrlWX/Dialogs/Actions/ActionEditors.h"

namespace vnx::PDF {
namespace {

/// What an entry of the tree stands for.
struct ShownAction : wxTreeItemData {
    explicit ShownAction(const ActionPlace& place) : place(place) {}
    ActionPlace place;
};

/// Links are clicked, and nothing else happens to them.
constexpr ActionKind link_kinds[] = {ActionKind::e_goto, ActionKind::e_launch, ActionKind::e_uri};

const char* GetKindLabel(ActionKind kind) { return action_kinds[static_cast<int>(kind)].label; }

wxChoice& AddChoice(wxStaticBoxSizer& box, const wxString& label, const wxArrayString& entries) {
    wxStaticBox* const parent = box.GetStaticBox();
    auto* const choice = new wxChoice(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, entries);
    choice->SetSelection(0);
    box.Add(new wxStaticText(parent, wxID_ANY, label), wxSizerFlags().Border(wxALL, 3));
    box.Add(choice, wxSizerFlags().Expand().Border(wxALL, 3));
    return *choice;
}

}  // namespace

ActionPage::ActionPage(wxWindow& parent, DialogView& view, const Annot& annot)
    : wxPanel(&parent), m_view(view), m_doc(view), m_annot(annot) {
    auto* const adding = new wxStaticBoxSizer(wxVERTICAL, this, _("Add an Action"));
    wxStaticBox* const adding_box = adding->GetStaticBox();
    const bool is_link = annot.GetType() == Annot::e_Link;
    wxChoice* triggers = nullptr;
    if (!is_link) {
        wxArrayString labels;
        for (const ActionTrigger& trigger : action_triggers)
            labels.Add(wxGetTranslation(trigger.label));
        triggers = &AddChoice(*adding, _("Select Trigger:"), labels);
    }
    std::vector<ActionKind> kinds(std::begin(link_kinds), std::end(link_kinds));
    if (!is_link) {
        kinds.clear();
        for (size_t i = 0; i < std::size(action_kinds); ++i)
            kinds.push_back(static_cast<ActionKind>(i));
    }
    wxArrayString labels;
    for (const ActionKind kind : kinds)
        labels.Add(wxGetTranslation(GetKindLabel(kind)));
    wxChoice& actions = AddChoice(*adding, _("Select Action:"), labels);
    auto* const add = new wxButton(adding_box, wxID_ANY, _("Add..."));
    adding->Add(add, wxSizerFlags().Border(wxALL, 3));

    auto* const present = new wxStaticBoxSizer(wxVERTICAL, this, _("Actions"));
    wxStaticBox* const box = present->GetStaticBox();
    m_tree = new wxTreeCtrl(box, wxID_ANY, wxDefaultPosition, wxSize(320, 140), wxTR_HAS_BUTTONS | wxTR_HIDE_ROOT);
    present->Add(m_tree, wxSizerFlags(1).Expand().Border(wxALL, 3));
    auto* const buttons = new wxBoxSizer(wxHORIZONTAL);
    const auto add_button = [&](const wxString& label, void (ActionPage::*press)()) {
        auto* const button = new wxButton(box, wxID_ANY, label);
        button->Bind(wxEVT_BUTTON, [this, press](wxCommandEvent&) { (this->*press)(); });
        buttons->Add(button, wxSizerFlags().Border(wxALL, 3));
        return button;
    };
    m_up = add_button(_("Up"), &ActionPage::MoveActionUp);
    m_down = add_button(_("Down"), &ActionPage::MoveActionDown);
    m_edit = add_button(_("Edit"), &ActionPage::EditAction);
    m_delete = add_button(_("Delete"), &ActionPage::DeleteAction);
    present->Add(buttons);

    auto* const sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(adding, wxSizerFlags().Expand().Border(wxALL, 5));
    sizer->Add(present, wxSizerFlags(1).Expand().Border(wxALL, 5));
    SetSizer(sizer);

    add->Bind(wxEVT_BUTTON, [this, triggers, &actions, kinds](wxCommandEvent&) {
        AddAction(triggers ? triggers->GetSelection() : 0, kinds[actions.GetSelection()]);
    });
    m_tree->Bind(wxEVT_TREE_SEL_CHANGED, [this](wxTreeEvent&) { UpdateActionButtons(); });
    FillActionTree();
}

void ActionPage::FillActionTree() {
    m_tree->DeleteAllItems();
    const wxTreeItemId root = m_tree->AddRoot("Action");
    if (PDFDoc* const doc = m_doc.Get()) {
        const PDFDocLock lock(doc, false);
        for (const ActionBranch& branch : ListActions(m_annot)) {
            const wxTreeItemId trigger =
                m_tree->AppendItem(root, wxGetTranslation(action_triggers[branch.place.trigger].label), -1, -1,
                                   new ShownAction(branch.place));
            for (const ActionItem& item : branch.items) {
                const wxTreeItemId action = m_tree->AppendItem(trigger, wxGetTranslation(GetKindLabel(item.kind)), -1,
                                                               -1, new ShownAction(item.place));
                for (const wxString& detail : item.details)
                    m_tree->AppendItem(action, detail);
            }
        }
    }
    m_tree->ExpandAll();
    UpdateActionButtons();
}

std::optional<ActionPlace> ActionPage::GetPlace(const wxTreeItemId& item) const {
    const auto* const shown = item.IsOk() ? static_cast<ShownAction*>(m_tree->GetItemData(item)) : nullptr;
    return shown ? std::optional(shown->place) : std::nullopt;
}

void ActionPage::UpdateActionButtons() {
    const wxTreeItemId item = m_tree->GetSelection();
    if (!item.IsOk())
        return;
    const std::optional<ActionPlace> place = GetPlace(item);
    const bool is_action = place && place->position >= 0;
    m_up->Enable(is_action && m_tree->GetPrevSibling(item).IsOk());
    m_down->Enable(is_action && m_tree->GetNextSibling(item).IsOk());
    m_edit->Enable(is_action);
    m_delete->Enable(place.has_value());
}

void ActionPage::AddAction(int trigger, ActionKind kind) {
    if (m_doc)
        ChooseAndCreateAction(m_view, *wxGetTopLevelParent(this), m_annot, trigger, kind);
    FillActionTree();
}

void ActionPage::EditAction() {
    const std::optional<ActionPlace> place = GetPlace(m_tree->GetSelection());
    if (m_doc && place && place->position >= 0)
        ChooseAndUpdateAction(m_view, *wxGetTopLevelParent(this), m_annot, *place);
    FillActionTree();
}

void ActionPage::DeleteAction() {
    if (const std::optional<ActionPlace> place = GetPlace(m_tree->GetSelection()); m_doc && place) {
        const PDFDocLock lock = m_view.LockDocForEdit();
        PDF::DeleteAction(m_annot, *place);
    }
    FillActionTree();
}

void ActionPage::MoveActionUp() { MoveUp(m_tree->GetSelection()); }

void ActionPage::MoveActionDown() {
    if (const wxTreeItemId item = m_tree->GetSelection(); item.IsOk())
        MoveUp(m_tree->GetNextSibling(item));
}

/// Actions that the tree doesn't show may stand between the two.
void ActionPage::MoveUp(const wxTreeItemId& item) {
    const std::optional<ActionPlace> place = GetPlace(item);
    const std::optional<ActionPlace> upper =
        place ? GetPlace(m_tree->GetPrevSibling(item)) : std::optional<ActionPlace>();
    if (m_doc && upper && upper->position >= 0) {
        const PDFDocLock lock = m_view.LockDocForEdit();
        PDF::MoveActionUp(m_annot, *place, upper->position);
    }
    FillActionTree();
}

}  // namespace vnx::PDF
