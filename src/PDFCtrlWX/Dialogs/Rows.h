#pragma once

#include <wx/event.h>

#include <functional>
#include <initializer_list>
#include <memory>
#include <utility>

class wxChoice;
class wxRadioButton;
class wxSizer;
class wxSpinCtrl;
class wxStaticText;
class wxString;
class wxWindow;

namespace vnx::PDF {

// Dialogs are made of rows of controls, and of boxes around rows. Labels are translated here.

/// Side by side, with their middles on one line. The last one takes what room there is, if it is to `grow`.
void AddRow(wxSizer& sizer, std::initializer_list<wxWindow*> controls, bool grow = false);
/// Two columns: labels, and what they name.
wxSizer& AddGrid(wxSizer& sizer);
void AddGridRow(wxWindow& parent, wxSizer& grid, const char* label, std::initializer_list<wxWindow*> controls);
/// A box with a title. Make it before the controls inside, which belong to the same window.
wxSizer& AddGroup(wxWindow& parent, wxSizer& sizer, const char* title);

/// The text of a document or a file in it belongs into `SetLabelText`.
wxStaticText* AddLabel(wxWindow& parent, const char* label);
wxRadioButton* AddRadio(wxWindow& parent, const char* label, bool starts_group = false);
/// From 1 to 100, until it is told otherwise.
wxSpinCtrl* AddSpin(wxWindow& parent);
/// The first entry is selected.
wxChoice* AddChoice(wxWindow& parent, std::initializer_list<const char*> entries);
/// Two arrows for a field. They, and the mouse's wheel over the field, call `step` with 1 or -1.
wxWindow* AddArrows(wxWindow& parent, wxWindow& field, std::function<void(int)> step);
/// For numbers with a point. The toolkit would select a part of them: who types 50 over "100.0" would get 500.
template <class Field>
void SelectAllByDoubleClick(Field& field) {
    const auto is_second_press = std::make_shared<bool>();
    field.Bind(wxEVT_LEFT_DCLICK, [=](wxMouseEvent& event) {
        event.Skip();
        *is_second_press = true;
    });
    field.Bind(wxEVT_LEFT_UP, [=, &field](wxMouseEvent& event) {  // until then, the toolkit selects on
        event.Skip();
        if (std::exchange(*is_second_press, false))
            field.SetSelection(-1, -1);
    });
}

}  // namespace vnx::PDF
