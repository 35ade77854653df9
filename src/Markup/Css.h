#pragma once

#include <compare>
#include <string>
#include <string_view>

#include "Common/Matrix2D.h"
#include "PDF/Color/ColorSpace.h"

/// Values of style sheets, as text.
namespace vnx::pdf2html {

struct CssLength {
    enum Unit { e_number, e_px, e_pt, e_em, e_percent };

    double value = 0;
    Unit unit = e_px;

    friend auto operator<=>(const CssLength&, const CssLength&) = default;
};

/// "name:value;"
std::string StyleDeclaration(std::string_view name, std::string_view value);
void AppendStyle(std::string_view name, std::string_view value, std::string& out);
/// With six significant digits.
void AppendStyle(std::string_view name, double value, std::string_view unit, std::string& out);
/// With one decimal.
void AppendStyleFixed(std::string_view name, double value, std::string_view unit, std::string& out);

/// "12.00px", or without decimals "12px".
std::string LengthToCSS(const CssLength& length, bool two_decimals);
/// "translate(...)" or "scale(...)" where that is all, else "matrix(...)".
std::string TransformToCSS(const Common::Matrix2D& matrix);
/// A colour that can't be converted, such as a pattern's, is black.
std::string ColorToCSS(const PDF::ColorPt& color, const PDF::ColorSpace& color_space);

}  // namespace vnx::pdf2html
