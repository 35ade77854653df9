#include "PDF/Annots/Fields/DefaultAppearance.h"

#include <cmath>
#include <vector>

#include "Common/NumberText.h"
#include "PDF/Content/DAParser.h"
#include "PDF/Forms/AcroForms.h"
#include "SDF/Damage.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots {
namespace {

/// At every single blank, so that joining them gives the text back.
std::vector<std::string> SplitAtBlanks(std::string_view text) {
    std::vector<std::string> tokens(1);
    for (const char c : text)
        c == ' ' ? void(tokens.emplace_back()) : tokens.back().push_back(c);
    return tokens;
}

bool IsFontOperator(const std::string& token) {
    return token.size() >= 2 && (token[0] | 0x20) == 't' && (token[1] | 0x20) == 'f' &&
           (token.size() == 2 || token[2] == '\r' || token[2] == '\n');
}

}  // namespace

DefaultAppearance::DefaultAppearance(const SDF::Obj* string, SDF::Obj* resources1, SDF::Obj* resources2) {
    if (!string || !string->IsString())
        return;
    ElementBuilderImpl element;
    DAParser parser;
    SDF::SurviveDamage(*string, [&] { parser.Parse(element, *string, resources1, resources2); });
    state = element.State();
    font_name = parser.m_font_name;
    font_size = std::isfinite(parser.m_font_size) ? std::abs(parser.m_font_size) : 0;
}

DefaultAppearance::DefaultAppearance(const Field& field)
    : DefaultAppearance(acroforms::FindInFieldOrForm(field, "DA"), acroforms::FindInForm(field, "DR"),
                        field.FindInheritedAttribute("DR")) {}

std::string FormatNumber(double value) { return value == 0 ? "0" : Common::DoubleToAscii(value); }

std::string WithFontSize(std::string_view content, double size) {
    std::vector<std::string> tokens = SplitAtBlanks(content);
    for (size_t i = 2; i < tokens.size(); ++i)
        if (IsFontOperator(tokens[i]))
            tokens[i - 1] = FormatNumber(size);
    std::string result;
    for (const std::string& token : tokens)
        result += token + ' ';
    result.pop_back();
    return result;
}

}  // namespace vnx::PDF::Annots

namespace vnx::PDF {

GState* Field::GetDefaultAppearance() const {
    if (!mp_default_appearance)
        mp_default_appearance = std::make_shared<GStateImpl>(Annots::DefaultAppearance(*this).state);
    return mp_default_appearance.get();
}

}  // namespace vnx::PDF
