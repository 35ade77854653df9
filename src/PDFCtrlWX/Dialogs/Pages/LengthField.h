#pragma once

#include <wx/textctrl.h>

#include <functional>

namespace vnx::PDF {

/// A text field for a length. What it shows is rounded; only what the user types changes the length.
class LengthField : public wxTextCtrl {
public:
    LengthField(wxWindow* parent, int decimals, bool allows_none = false);

    /// In points, shown in the unit, a LengthUnit.
    void Show(double length, int unit);
    double GetLength() const { return m_length; }
    /// Adds whole units, unless nothing would be left.
    void Step(int count);

    /// Called whenever the user has changed the length.
    std::function<void()> m_on_change;

private:
    void ReadText();

    const int m_decimals;
    const bool m_allows_none;  ///< A length of 0.
    double m_length = 0;       ///< In points.
    int m_unit = 0;
};

}  // namespace vnx::PDF
