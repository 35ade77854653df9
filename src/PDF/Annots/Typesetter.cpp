#include "PDF/Annots/Typesetter.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "Common/ByteSpan.h"
#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Content/TextOutline.h"
#include "PDF/Font/GlyphOutlineCache.h"
#include "PDF/Font/TextCodes.h"

namespace vnx::PDF::Annots {

using annotdetail::SetDeviceColor;

Typesetter::Typesetter(const Field& field, const UString& characters, const FieldCanvas& canvas)
    : m_canvas(canvas), m_appearance(field) {
    const Font& named = m_appearance.state.GetFont();
    m_font = named ? ChooseFontForText(canvas.doc, named, characters)
                   : Font::Create(canvas.doc, "Arial Unicode MS", characters);
    if (canvas.opacity != 1)
        m_appearance.state.SetFillOpacity(canvas.opacity);
    if (canvas.lacks_text && !HasLetters(characters.View()))
        *canvas.lacks_text = true;
}

double Typesetter::Measure(std::u16string_view text, double size) const {
    const GState& state = m_appearance.state;
    const double blanks = m_font.IsSimple() ? std::ranges::count(text, u' ') : 0;
    const double spacing = text.size() * state.GetCharSpacing() + blanks * state.GetWordSpacing();
    return (MeasureText(m_font, size, text) + spacing) * state.GetHorizontalScale() / 100;
}

std::set<uint32_t> Typesetter::CollectCodes(std::u16string_view line) const {
    std::set<uint32_t> char_codes;
    const std::string codes = EncodeLine(m_font, line);
    for (Common::ByteSpan rest = Common::AsBytes(codes); !rest.empty();) {
        const FontChar character = m_font.ReadChar(rest);
        char_codes.insert(character.char_code);
        rest = rest.subspan(character.length);
    }
    return char_codes;
}

bool Typesetter::HasLetters(std::u16string_view text) const {
    return m_font.IsSimple() ||  // it was chosen for having them
           std::ranges::all_of(CollectCodes(text),
                               [&](uint32_t unicode) { return u_isUWhiteSpace(unicode) || m_font.IsVisible(unicode); });
}

LetterHeight Typesetter::MeasureHeight(std::u16string_view line) const {
    const Common::Matrix2D to_text = GetGlyphUnitMatrix(m_font);
    LetterHeight height;
    GlyphOutlineCache glyphs;
    for (const uint32_t code : CollectCodes(line)) {
        const CommonRect box = TransformRectBBox(to_text, glyphs.GetGlyph(m_font, code).box);
        height.below = std::max(height.below, -box.y1);
        height.above = std::max(height.above, box.y2);
    }
    // Each viewer has another font in place of one that isn't embedded. What that declares is all that can be said.
    if (const double descent = std::abs(m_font.GetDescent()) / 1000;
        descent > 0 && m_font.IsSimple() && !m_font.IsEmbedded())
        height.below = std::min(height.below, descent);
    return height;
}

void Typesetter::BeginText() {
    m_builder.Reset(&m_appearance.state);
    m_canvas.writer.WriteElement(m_builder.CreateTextBegin(m_font, GetSize()));
}

void Typesetter::WriteLineOf(std::u16string_view text, std::u16string_view line, double x, double y, bool in_black) {
    if (line.empty())
        return;
    m_builder.Reset(&m_appearance.state);
    Element* run = m_builder.CreateTextRun(EncodeLine(m_font, line, text), m_font, GetSize());
    run->SetTextMatrix(GetBox().to_writer * Common::Matrix2D(1, 0, 0, 1, x, y));
    if (in_black)
        SetDeviceColor(*run->GetGState(), GState::e_fill, ColorPt(), 3);
    m_canvas.writer.WriteElement(run);
}

void Typesetter::EndText() { m_canvas.writer.WriteElement(m_builder.CreateTextEnd()); }

void Typesetter::FillRect(const CommonRect& rect, const ColorPt& rgb) {
    const CommonRect placed = rect.GetTransformedBBox(GetBox().to_writer);
    m_builder.Reset();
    Element* path = m_builder.CreateRect(placed.x1, placed.y1, placed.Width(), placed.Height());
    path->SetPathFill(true);
    SetDeviceColor(*path->GetGState(), GState::e_fill, rgb, 3);
    m_canvas.writer.WriteElement(path);
}

}  // namespace vnx::PDF::Annots
