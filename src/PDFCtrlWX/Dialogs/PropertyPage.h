#pragma once

#include <wx/gbsizer.h>
#include <wx/panel.h>

#include <functional>
#include <variant>
#include <vector>

class wxFont;

namespace vnx::PDF {

/// A page of a property dialog: rows of a label and a control. Each control is bound to a value, which must outlive the
/// page: it is shown when the dialog opens, and set when that ends with OK.
class PropertyPage : public wxPanel {
public:
    enum Control {
        e_label,      ///< A text that users can't change.
        e_text,       ///< One line.
        e_long_text,  ///< Several lines.
        e_check,      ///< These two have their label to their right.
        e_radio,      ///< Only one of those in a box is chosen.
        e_choice,     ///< By position, here and below. None chosen is -1.
        e_list,
        e_pictures,    ///< A choice whose entries can have pictures: a wxBitmapComboBox.
        e_check_list,  ///< The positions that are ticked.
        e_color,       ///< One that isn't valid stays so until the user picks one.
        e_font,
        e_spin,
        e_slider,
    };
    using Value = std::variant<std::monostate, bool*, int*, wxString*, wxColour*, wxFont*, std::vector<int>*>;

    struct Row {
        const char* label;  ///< In English, as are the entries: they are translated when they are shown.
        Control control;
        Value value = {};
        std::vector<const char*> entries = {};
        int id = wxID_ANY;
        int maximum = 100;  ///< Of a number, from 0.
    };

    explicit PropertyPage(wxWindow& parent);

    /// The rows that follow stand in a box of their own.
    void BeginGroup(const char* title);
    void Add(const std::vector<Row>& rows);
    /// Returns the control, for those who handle its events or disable it: a wxTextCtrl, a wxChoice and so on.
    wxWindow& Add(const Row& row);
    template <class Window>
    Window& Add(const Row& row) {
        return dynamic_cast<Window&>(Add(row));
    }
    /// A control without a label of its own in the last row, behind a check box.
    wxWindow& AddBeside(const Row& row);
    /// Behind the control of the last row.
    void AddUnit(const char* label);
    /// A button that is bound to nothing.
    wxWindow& AddButton(const char* label, int id = wxID_ANY);

private:
    wxWindow* MakeControl(const Row& row);
    void Place(wxWindow* label, wxWindow* control, bool grows);

    wxWindow* m_parent = this;  ///< The box of the current group.
    wxGridBagSizer* m_grid = nullptr;
    int m_row = 0;
    bool m_has_radio = false;
};

/// Asks again and again, while nothing else happens.
void EnableWhile(wxWindow& control, std::function<bool()> condition);

/// Translated.
wxArrayString TranslateEntries(const std::vector<const char*>& entries);

}  // namespace vnx::PDF
