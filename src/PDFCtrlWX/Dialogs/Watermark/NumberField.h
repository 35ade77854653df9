#pragma once

#include <wx/textctrl.h>

#include <functional>

namespace vnx::PDF {

/// A number and its unit, which arrows beside it and the mouse's wheel change as well.
class NumberField : public wxTextCtrl {
public:
    struct Format {
        wxString suffix;  ///< The user may leave it out.
        int decimals;
        double minimum, maximum;
    };
    /// The next number that the arrows offer, upwards or downwards.
    using Step = std::function<double(double value, bool up)>;

    NumberField(wxWindow* parent, Format format, Step step, std::function<void()> on_change);

    void Show(double value);
    /// Also while the user is typing: without a window manager, nothing tells that they left. What is no number, or out
    /// of bounds, gives way to the last one.
    double Get() const;
    wxWindow* GetArrows() const { return m_arrows; }

private:
    void Change(double value);

    const Format m_format;
    const std::function<void()> m_on_change;
    double m_value = 0;
    wxWindow* m_arrows;
};

/// To the whole number above or below.
double StepToWhole(double value, bool up);
/// To a round number in that unit, a LengthUnit or `e_percent`, and by at least half of the distance between two.
double StepOffset(double value, int unit, bool up);

inline constexpr int e_percent = 5;  ///< Of the page, where a LengthUnit is expected.

}  // namespace vnx::PDF
