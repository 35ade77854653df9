#include "FDF/XFDF/FreeTextStyle.h"

#include <algorithm>
#include <array>
#include <map>

#include "Common/HexText.h"
#include "Common/PlaneGeometry.h"
#include "PDF/Annot.h"
#include "PDF/ElementReader.h"
#include "SDF/Damage.h"

namespace vnx::FDF::xfdf {

using namespace PDF;
using SDF::Obj;

namespace {

template <class Value>
using Tally = std::map<Value, int>;

/// Of those that occur equally often, the greatest.
template <class Value>
Value MostFrequent(const Tally<Value>& tally) {
    auto best = tally.begin();
    for (auto entry = best; entry != tally.end(); ++entry)
        if (entry->second >= best->second)
            best = entry;
    return best->first;
}

std::string ToHex(const GState& state) {
    ColorPt rgb;
    state.GetFillColorSpace().Convert2RGB(state.GetFillColor(), rgb);
    const auto byte = [&](int i) { return static_cast<uint8_t>(255 * std::clamp(rgb.Get(i), 0.0, 1.0)); };
    return '#' + Common::ToHex(std::array{byte(0), byte(1), byte(2)});
}

/// The height of text that was set at size 1, whatever way it is turned.
double GetTextScale(const Element& text) {
    const Common::Matrix2D to_page = text.GetCTM() * text.GetTextMatrix();
    return Length(to_page.Mult(Point{0, 1}) - to_page.Mult(Point{0, 0}));
}

/// Without the tag of a subset.
std::string GetFontName(Obj* font) {
    const std::string name = Font(font).GetName();
    return name.substr(name.find('+') + 1);
}

}  // namespace

FreeTextStyle ReadFreeTextStyle(Obj* annot) {
    FreeTextStyle result;
    SDF::SurviveDamage([&] {
        Obj* appearance = Annot(annot).GetAppearance();
        if (!appearance || !appearance->IsStream())
            return;
        Tally<std::pair<uint32_t, Obj*>> fonts;  // a direct one has the number of what it lies in
        Tally<double> sizes;
        Tally<std::string> colors;
        ElementReader reader;
        reader.Begin(appearance);
        while (const Element* element = reader.Next()) {
            if (element->GetType() != Element::e_text)
                continue;
            const GState& state = *element->GetGState();
            if (Obj* font = state.GetFont().GetSDFObj())
                ++fonts[{font->GetObjNum(), font}];
            ++sizes[state.GetFontSize() * GetTextScale(*element)];
            ++colors[ToHex(state)];
        }
        if (colors.empty())
            return;
        result.text_color = MostFrequent(colors);
        if (fonts.empty())
            return;
        result.style = "font: " + GetFontName(MostFrequent(fonts).second) + ' ' +
                       std::to_string(static_cast<unsigned>(MostFrequent(sizes))) + "pt;color: " + result.text_color;
        const int alignment = annot->FindInt("Q");
        if (alignment == 1 || alignment == 2)
            result.style += alignment == 1 ? ";text-align:center" : ";text-align:right";
    });
    return result;
}

}  // namespace vnx::FDF::xfdf
