#pragma once

#include <wx/validate.h>

class wxColour;
class wxFont;
class wxSpinCtrl;

namespace vnx::PDF {

// They bind controls to plain values, which must outlive them. None shows a message: what it refuses keeps the dialog
// open.

/// A text field that takes only some characters as they are typed.
class TextFilterValidator : public wxValidator {
protected:
    explicit TextFilterValidator(const wxString& allowed) : m_allowed(allowed) { BindFilter(); }
    TextFilterValidator(const TextFilterValidator& other) : wxValidator(other), m_allowed(other.m_allowed) {
        BindFilter();
    }

    /// Whether it is a digit or one of the other characters.
    bool IsAllowed(wxUniChar character) const;
    /// Empty for other controls.
    wxString GetText() const;
    bool SetText(const wxString& text);
    /// Somebody has typed a character that isn't allowed, but was there already: `text` is what stands before it.
    virtual void Repair(const wxString& text) { SetText(text); }

    wxString m_allowed;  ///< Beside digits.

private:
    void BindFilter();
};

/// Page numbers and ranges, such as "1-3, 5". Whether they make sense is for the dialog to say.
class PagesValidator : public TextFilterValidator {
public:
    explicit PagesValidator(wxString* value = nullptr) : TextFilterValidator(",- "), mp_value(value) {}

    wxObject* Clone() const override { return new PagesValidator(*this); }
    bool Validate(wxWindow* parent) override;
    bool TransferToWindow() override;
    bool TransferFromWindow() override;

private:
    wxString* mp_value;
};

/// A number between two bounds, which are refused themselves.
class DoubleValidator : public TextFilterValidator {
public:
    /// What follows one of the `extra` characters isn't read: with "%", "12.5%" is 12.5.
    explicit DoubleValidator(double* value, double minimum = 0, double maximum = 100, const wxString& extra = {},
                             const wxString& format = "%0.2f");

    wxObject* Clone() const override { return new DoubleValidator(*this); }
    bool Validate(wxWindow* parent) override;
    /// Shows the last accepted value in place of one that is out of bounds.
    bool TransferToWindow() override;
    bool TransferFromWindow() override;

protected:
    void Repair(const wxString& text) override;

private:
    bool Read(const wxString& text, double& value) const;

    double* mp_value;
    double m_accepted;
    double m_minimum, m_maximum;
    wxString m_extra, m_format;
};

/// A colour that isn't valid stays so until the user picks one.
class PDFWxColorValidator : public wxValidator {
public:
    explicit PDFWxColorValidator(wxColour* value) : mp_value(value) { BindPicking(); }
    PDFWxColorValidator(const PDFWxColorValidator& other) : wxValidator(other), mp_value(other.mp_value) {
        BindPicking();
    }

    wxObject* Clone() const override { return new PDFWxColorValidator(*this); }
    bool Validate(wxWindow* /*parent*/) override { return true; }
    bool TransferToWindow() override;
    bool TransferFromWindow() override;

private:
    void BindPicking();

    wxColour* mp_value;
    bool m_is_picked = false;
};

class PDFWxFontValidator : public wxValidator {
public:
    explicit PDFWxFontValidator(wxFont* value) : mp_value(value) {}

    wxObject* Clone() const override { return new PDFWxFontValidator(*this); }
    bool Validate(wxWindow* /*parent*/) override { return true; }
    bool TransferToWindow() override;
    bool TransferFromWindow() override;

private:
    wxFont* mp_value;
};

/// The choice of a list box or a combo box with pictures, by its position.
class SingleChoiceListBoxValidator : public wxValidator {
public:
    explicit SingleChoiceListBoxValidator(int* value) : mp_value(value) {}

    wxObject* Clone() const override { return new SingleChoiceListBoxValidator(*this); }
    bool Validate(wxWindow* /*parent*/) override { return true; }
    bool TransferToWindow() override;
    bool TransferFromWindow() override;

private:
    int* mp_value;
};

void SetSpinRange(wxSpinCtrl& from, wxSpinCtrl& to, int minimum, int maximum);

}  // namespace vnx::PDF
