#include "PDFCtrlWX/Dialogs/Rows.h"

#include <gtk/gtk.h>
#include <wx/choice.h>
#include <wx/intl.h>
#include <wx/radiobut.h>
#include <wx/sizer.h>
#include <wx/spinbutt.h>
#include <wx/spinctrl.h>
#include <wx/statbox.h>
#include <wx/stattext.h>

namespace vnx::PDF {

namespace {

constexpr int e_gap = 5;

}  // namespace

void AddRow(wxSizer& sizer, std::initializer_list<wxWindow*> controls, bool grow) {
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    for (wxWindow* control : controls)
        row->Add(control, wxSizerFlags(grow && control == controls.end()[-1]).CentreVertical().Border(wxALL, e_gap));
    sizer.Add(row, wxSizerFlags().Expand());
}

wxSizer& AddGrid(wxSizer& sizer) {
    auto* const grid = new wxFlexGridSizer(2, e_gap, 2 * e_gap);
    grid->AddGrowableCol(1);
    sizer.Add(grid, wxSizerFlags().Expand().Border(wxALL, e_gap));
    return *grid;
}

void AddGridRow(wxWindow& parent, wxSizer& grid, const char* label, std::initializer_list<wxWindow*> controls) {
    grid.Add(AddLabel(parent, label), wxSizerFlags().CentreVertical());
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    for (wxWindow* control : controls)
        row->Add(control, wxSizerFlags(control == *controls.begin()).CentreVertical().Border(wxRIGHT, e_gap));
    grid.Add(row, wxSizerFlags().Expand());
}

wxSizer& AddGroup(wxWindow& parent, wxSizer& sizer, const char* title) {
    auto* const group = new wxStaticBoxSizer(wxVERTICAL, &parent, wxGetTranslation(title));
    sizer.Add(group, wxSizerFlags().Expand().Border(wxALL, e_gap));
    return *group;
}

wxStaticText* AddLabel(wxWindow& parent, const char* label) {
    return new wxStaticText(&parent, wxID_ANY, wxGetTranslation(label));
}

wxRadioButton* AddRadio(wxWindow& parent, const char* label, bool starts_group) {
    return new wxRadioButton(&parent, wxID_ANY, wxGetTranslation(label), wxDefaultPosition, wxDefaultSize,
                             starts_group ? wxRB_GROUP : 0);
}

wxSpinCtrl* AddSpin(wxWindow& parent) {
    return new wxSpinCtrl(&parent, wxID_ANY, {}, wxDefaultPosition, wxDefaultSize, wxSP_ARROW_KEYS, 1, 100, 1);
}

wxChoice* AddChoice(wxWindow& parent, std::initializer_list<const char*> entries) {
    auto* const choice = new wxChoice(&parent, wxID_ANY);
    for (const char* entry : entries)
        choice->Append(wxGetTranslation(entry));
    choice->SetSelection(0);
    return choice;
}

wxWindow* AddArrows(wxWindow& parent, wxWindow& field, std::function<void(int)> step) {
    auto* const arrows = new wxSpinButton(&parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxSP_VERTICAL);
    arrows->SetRange(0, 2);
    arrows->SetValue(1);
    const auto turn = [arrows, step](int count) {
        step(count);
        arrows->CallAfter([arrows] { arrows->SetValue(1); });  // at an end of its range it would be silent
    };
    arrows->Bind(wxEVT_SPIN_UP, [turn](wxSpinEvent&) { turn(1); });
    arrows->Bind(wxEVT_SPIN_DOWN, [turn](wxSpinEvent&) { turn(-1); });
    gtk_widget_add_events(field.GetHandle(), GDK_SCROLL_MASK);  // or the dialog gets them
    field.Bind(wxEVT_MOUSEWHEEL, [step](wxMouseEvent& event) { step(event.GetWheelRotation() > 0 ? 1 : -1); });
    return arrows;
}

}  // namespace vnx::PDF
