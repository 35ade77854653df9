#pragma once

#include <wx/choice.h>
#include <wx/dialog.h>
#include <wx/radiobut.h>
#include <wx/stattext.h>

#include <string>
#include <vector>

namespace vnx::PDF {

/// Appends all controls of that type, also those on the pages of a book.
template <class Control>
void ListControls(const wxWindow& parent, std::vector<Control*>& controls) {
    for (wxWindow* child : parent.GetChildren()) {
        if (auto* const control = dynamic_cast<Control*>(child))
            controls.push_back(control);
        ListControls(*child, controls);
    }
}

/// The control of that type and position among its like.
template <class Control>
Control& GetControl(const wxDialog& dialog, size_t index = 0) {
    std::vector<Control*> controls;
    ListControls(dialog, controls);
    return *controls.at(index);
}

/// Presses a radio button, whose label is given without "&".
inline void Select(const wxDialog& dialog, const wxString& label) {
    std::vector<wxRadioButton*> buttons;
    ListControls(dialog, buttons);
    for (wxRadioButton* button : buttons)
        if (button->GetLabelText() == label) {
            button->SetValue(true);
            wxCommandEvent event(wxEVT_RADIOBUTTON, button->GetId());
            button->ProcessWindowEvent(event);
        }
}

/// Chooses an entry as a user does.
inline void Choose(wxChoice& choice, int index) {
    choice.SetSelection(index);
    wxCommandEvent event(wxEVT_CHOICE, choice.GetId());
    event.SetEventObject(&choice);
    event.SetInt(index);
    choice.ProcessWindowEvent(event);
}

/// The title of a message, and what it says.
inline std::string GetText(const wxDialog& dialog) {
    std::vector<wxStaticText*> labels;
    ListControls(dialog, labels);
    std::string text = dialog.GetTitle().utf8_string() + ":";
    for (const wxStaticText* label : labels)
        text += " " + label->GetLabelText().utf8_string();
    return text;
}

}  // namespace vnx::PDF
