#include "PDFCtrlWX/Dialogs/PropertyPage.h"

#include <wx/bmpcbox.h>
#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/checklst.h>
#include <wx/choice.h>
#include <wx/clrpicker.h>
#include <wx/fontpicker.h>
#include <wx/listbox.h>
#include <wx/radiobut.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/spinctrl.h>
#include <wx/statbox.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>
#include <wx/valgen.h>

#include "PDFCtrlWX/Dialogs/Validators.h"

namespace vnx::PDF {
namespace {

class CheckListValidator : public wxValidator {
public:
    explicit CheckListValidator(std::vector<int>* value) : mp_value(value) {}

    wxObject* Clone() const override { return new CheckListValidator(*this); }
    bool Validate(wxWindow* /*parent*/) override { return true; }
    bool TransferToWindow() override {
        wxCheckListBox& list = GetList();
        for (unsigned i = 0; i < list.GetCount(); ++i)
            list.Check(i, std::ranges::find(*mp_value, static_cast<int>(i)) != mp_value->end());
        return true;
    }
    bool TransferFromWindow() override {
        mp_value->clear();
        for (unsigned i = 0; i < GetList().GetCount(); ++i)
            if (GetList().IsChecked(i))
                mp_value->push_back(static_cast<int>(i));
        return true;
    }

private:
    wxCheckListBox& GetList() const { return dynamic_cast<wxCheckListBox&>(*GetWindow()); }

    std::vector<int>* mp_value;
};

void BindTo(wxWindow& control, int* value) {
    if (dynamic_cast<wxListBox*>(&control) || dynamic_cast<wxBitmapComboBox*>(&control))
        control.SetValidator(SingleChoiceListBoxValidator(value));
    else
        control.SetValidator(wxGenericValidator(value));
}
void BindTo(wxWindow& control, bool* value) { control.SetValidator(wxGenericValidator(value)); }
void BindTo(wxWindow& control, wxString* value) { control.SetValidator(wxGenericValidator(value)); }
void BindTo(wxWindow& control, wxColour* value) { control.SetValidator(PDFWxColorValidator(value)); }
void BindTo(wxWindow& control, wxFont* value) { control.SetValidator(PDFWxFontValidator(value)); }
void BindTo(wxWindow& control, std::vector<int>* value) { control.SetValidator(CheckListValidator(value)); }
void BindTo(wxWindow& /*control*/, std::monostate /*none*/) {}

}  // namespace

wxArrayString TranslateEntries(const std::vector<const char*>& entries) {
    wxArrayString translated;
    for (const char* entry : entries)
        translated.Add(wxGetTranslation(entry));
    return translated;
}

void EnableWhile(wxWindow& control, std::function<bool()> condition) {
    control.Bind(
        wxEVT_UPDATE_UI, [condition](wxUpdateUIEvent& event) { event.Enable(condition()); }, control.GetId());
}

PropertyPage::PropertyPage(wxWindow& parent) : wxPanel(&parent) {
    SetExtraStyle(wxWS_EX_VALIDATE_RECURSIVELY);
    SetSizer(new wxBoxSizer(wxVERTICAL));
}

void PropertyPage::BeginGroup(const char* title) {
    m_grid = new wxGridBagSizer(6, 10);
    m_row = 0;
    m_has_radio = false;
    if (!title) {
        m_parent = this;
        GetSizer()->Add(m_grid, wxSizerFlags(1).Expand().Border(wxALL, 10));
        return;
    }
    auto* const box = new wxStaticBoxSizer(wxVERTICAL, this, wxGetTranslation(title));
    box->GetStaticBox()->SetExtraStyle(wxWS_EX_VALIDATE_RECURSIVELY);
    m_parent = box->GetStaticBox();
    box->Add(m_grid, wxSizerFlags(1).Expand().Border(wxALL, 6));
    GetSizer()->Add(box, wxSizerFlags().Expand().Border(wxALL, 8));
}

void PropertyPage::Add(const std::vector<Row>& rows) {
    for (const Row& row : rows)
        Add(row);
}

wxWindow& PropertyPage::Add(const Row& row) {
    if (!m_grid)
        BeginGroup(nullptr);
    const bool has_own_label = row.control == e_check || row.control == e_radio;
    wxWindow* const label =
        has_own_label || !*row.label ? nullptr : new wxStaticText(m_parent, wxID_ANY, wxGetTranslation(row.label));
    wxWindow* const control = MakeControl(row);
    std::visit([&](auto value) { BindTo(*control, value); }, row.value);
    m_has_radio = m_has_radio || row.control == e_radio;
    Place(label, control, row.control == e_long_text || row.control == e_list || row.control == e_check_list);
    return *control;
}

wxWindow& PropertyPage::AddBeside(const Row& row) {
    wxWindow* const control = MakeControl(row);
    std::visit([&](auto value) { BindTo(*control, value); }, row.value);
    m_grid->FindItemAtPosition(wxGBPosition(m_row - 1, 0))->SetSpan(wxGBSpan(1, 1));
    m_grid->Add(control, wxGBPosition(m_row - 1, 1), wxDefaultSpan, wxEXPAND);
    return *control;
}

void PropertyPage::AddUnit(const char* label) {
    m_grid->Add(new wxStaticText(m_parent, wxID_ANY, wxGetTranslation(label)), wxGBPosition(m_row - 1, 2),
                wxDefaultSpan, wxALIGN_CENTER_VERTICAL);
}

wxWindow& PropertyPage::AddButton(const char* label, int id) {
    if (!m_grid)
        BeginGroup(nullptr);
    auto* const button = new wxButton(m_parent, id, wxGetTranslation(label));
    m_grid->Add(button, wxGBPosition(m_row++, 0), wxGBSpan(1, 2));
    return *button;
}

void PropertyPage::Place(wxWindow* label, wxWindow* control, bool grows) {
    const int row = m_row++;
    if (label)
        m_grid->Add(label, wxGBPosition(row, 0), wxDefaultSpan, grows ? wxALIGN_TOP : wxALIGN_CENTER_VERTICAL);
    m_grid->Add(control, wxGBPosition(row, label ? 1 : 0), wxGBSpan(1, label ? 1 : 2), wxEXPAND);
    if (row == 0)
        m_grid->AddGrowableCol(1);
    if (grows)
        m_grid->AddGrowableRow(row);
}

wxWindow* PropertyPage::MakeControl(const Row& row) {
    const wxString label = wxGetTranslation(row.label);
    const wxArrayString entries = TranslateEntries(row.entries);
    const wxPoint place = wxDefaultPosition;
    const wxSize size = wxDefaultSize;
    switch (row.control) {
        case e_label:
            return new wxStaticText(m_parent, row.id, wxEmptyString);
        case e_text:
            return new wxTextCtrl(m_parent, row.id, wxEmptyString, place, wxSize(220, -1));
        case e_long_text:
            return new wxTextCtrl(m_parent, row.id, wxEmptyString, place, wxSize(350, 90), wxTE_MULTILINE);
        case e_check:
            return new wxCheckBox(m_parent, row.id, label);
        case e_radio:
            return new wxRadioButton(m_parent, row.id, label, place, size, m_has_radio ? 0 : wxRB_GROUP);
        case e_choice:
            return new wxChoice(m_parent, row.id, place, size, entries);
        case e_list:
            return new wxListBox(m_parent, row.id, place, size, entries, wxLB_SINGLE);
        case e_pictures: {
            auto* const box =
                new wxBitmapComboBox(m_parent, row.id, wxEmptyString, place, size, 0, nullptr, wxCB_READONLY);
            for (const wxString& entry : entries)
                box->Append(entry);
            box->SetMinSize(
                wxSize(-1, std::max(box->GetBestSize().y, box->GetCharHeight() + 10)));  // for large letters
            return box;
        }
        case e_check_list:
            return new wxCheckListBox(m_parent, row.id, place, wxSize(300, 200), entries);
        case e_color:
            return new wxColourPickerCtrl(m_parent, row.id);
        case e_font:
            return new wxFontPickerCtrl(m_parent, row.id, wxNullFont, place, size,
                                        wxFNTP_FONTDESC_AS_LABEL | wxFNTP_USEFONT_FOR_LABEL);
        case e_spin:
            return new wxSpinCtrl(m_parent, row.id, wxEmptyString, place, size, wxSP_ARROW_KEYS, 0, row.maximum, 1);
        case e_slider:
            return new wxSlider(m_parent, row.id, row.maximum, 0, row.maximum, place, size,
                                wxSL_HORIZONTAL | wxSL_LABELS);
    }
    return nullptr;
}

}  // namespace vnx::PDF
