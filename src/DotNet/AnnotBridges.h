#pragma once

#include "DotNet/Bridges.h"
#include "PDF/Annots/FreeText.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/Field.h"

/// What members of C# do beyond passing a call on, for annotations and fields.
namespace vnx::DotNet {

/// The colour in another device space.
inline PDF::ColorPt GetColorAs(const PDF::Annot& annot,
                               void (PDF::ColorSpace::*convert)(const PDF::ColorPt&, PDF::ColorPt&) const) {
    const int comp_num = annot.GetColorCompNum();
    const PDF::ColorSpace space = comp_num == 1   ? PDF::ColorSpace::CreateDeviceGray()
                                  : comp_num == 3 ? PDF::ColorSpace::CreateDeviceRGB()
                                                  : PDF::ColorSpace::CreateDeviceCMYK();
    PDF::ColorPt color;
    (space.*convert)(annot.GetColor(), color);
    return color;
}

inline PDF::ColorPt GetColor(const PDF::Annots::FreeText& annot,
                             void (PDF::Annots::FreeText::*get)(PDF::ColorPt&, int&) const) {
    PDF::ColorPt color;
    int comp_num = 0;
    (annot.*get)(color, comp_num);
    return color;
}

inline std::vector<double> GetCalloutLine(const PDF::Annots::FreeText& annot) {
    Point p1{0, 0}, p2{0, 0}, p3{0, 0};
    annot.GetCalloutLinePoints(p1, p2, p3);
    return {p1.x, p1.y, p2.x, p2.y, p3.x, p3.y};
}

/// Style, width and the radii of the corners, then the dashes.
inline std::vector<double> GetBorder(const PDF::Annot& annot) {
    const PDF::Annot::BorderStyle border = annot.GetBorderStyle();
    std::vector<double> values{static_cast<double>(border.style), border.width, border.hr, border.vr};
    values.insert(values.end(), border.dash.begin(), border.dash.end());
    return values;
}
inline void SetBorder(PDF::Annot annot, std::span<const double> values) {
    PDF::Annot::BorderStyle border(static_cast<PDF::Annot::BorderStyle::Style>(values[0]), values[1], values[2],
                                   values[3]);
    border.dash.assign(values.begin() + 4, values.end());
    annot.SetBorderStyle(border);
}

}  // namespace vnx::DotNet
