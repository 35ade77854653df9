#pragma once

#include <functional>
#include <initializer_list>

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

}  // namespace vnx::PDF
