#include "Markup/Css.h"

#include "Common/Fractions.h"
#include "Common/NumberText.h"
#include "Common/Numeric.h"
#include "SDF/Damage.h"

namespace vnx::pdf2html {

using Common::FormatFixed;

std::string StyleDeclaration(std::string_view name, std::string_view value) {
    std::string declaration;
    AppendStyle(name, value, declaration);
    return declaration;
}

void AppendStyle(std::string_view name, std::string_view value, std::string& out) {
    out.append(name).append(":").append(value).append(";");
}

void AppendStyle(std::string_view name, double value, std::string_view unit, std::string& out) {
    AppendStyle(name, Common::FormatGeneral(value).append(unit), out);
}

void AppendStyleFixed(std::string_view name, double value, std::string_view unit, std::string& out) {
    AppendStyle(name, FormatFixed(value, 1).append(unit), out);
}

std::string LengthToCSS(const CssLength& length, bool two_decimals) {
    static constexpr const char* units[] = {"", "px", "pt", "em", "%"};
    return FormatFixed(length.value, two_decimals ? 2 : 0) + units[length.unit];
}

std::string TransformToCSS(const Common::Matrix2D& matrix) {
    const auto call = [](std::string function, std::initializer_list<double> values) {
        for (const char* separator = "("; const double value : values) {
            function.append(separator).append(FormatFixed(value, 6));
            separator = ", ";
        }
        return function + ")";
    };

    Common::Matrix2D scale, shear, rotation, translation;
    if (matrix.Decompose(scale, shear, rotation, translation) && shear.IsIdentity() && rotation.IsIdentity()) {
        if (scale.IsIdentity() && !translation.IsIdentity())
            return call("translate", {matrix.m_h, matrix.m_v});
        if (translation.IsIdentity() && !scale.IsIdentity())
            return Common::AlmostEqual(matrix.m_a, matrix.m_d) ? call("scale", {matrix.m_a})
                                                               : call("scale", {matrix.m_a, matrix.m_d});
    }
    return call("matrix", {matrix.m_a, matrix.m_b, matrix.m_c, matrix.m_d, matrix.m_h, matrix.m_v});
}

std::string ColorToCSS(const PDF::ColorPt& color, const PDF::ColorSpace& color_space) {
    PDF::ColorPt rgb;
    SDF::SurviveDamage([&] { color_space.Convert2RGB(color, rgb); });
    const int red = TruncateToByte(rgb.Get(0)), green = TruncateToByte(rgb.Get(1)), blue = TruncateToByte(rgb.Get(2));
    static constexpr struct {
        int rgb;
        const char* name;
    } names[] = {
        {0xFFFFFF, "white"},
        {0xFF0000, "red"  },
        {0x0000FF, "blue" },
        {0x000000, "black"}
    };
    for (const auto& known : names)
        if (known.rgb == (red << 16 | green << 8 | blue))
            return known.name;
    return "rgb(" + std::to_string(red) + "," + std::to_string(green) + "," + std::to_string(blue) + ")";
}

}  // namespace vnx::pdf2html
