#include "PDF/Forms/Typesetter.h"

#include <algorithm>

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Font/TextCodes.h"
#include "icu/BIDIwrap.h"

namespace vnx::PDF {

using Annots::annotdetail::SetDeviceColor;

bool IsRightToLeftChar(char16_t unit) {
    return (unit >= 0x0590 && unit <= 0x06FF) || (unit >= 0x0750 && unit <= 0x077F) ||
           (unit >= 0xFB50 && unit <= 0xFDFF) || (unit >= 0xFE70 && unit <= 0xFEFF);
}

bool IsMostlyRightToLeft(std::u16string_view text) {
    return 2 * std::ranges::count_if(text, IsRightToLeftChar) >= std::ssize(text);
}

Typesetter::Typesetter(const Field& field, const UString& characters, const FieldCanvas& canvas)
    : m_canvas(canvas), m_appearance(field) {
    const Font& named = m_appearance.state.GetFont();
    m_font = named ? ChooseFontForText(canvas.doc, named, characters)
                   : Font::Create(canvas.doc, "Arial Unicode MS", characters);
}

double Typesetter::Measure(std::u16string_view text, double size) const {
    const GState& state = m_appearance.state;
    const double blanks = m_font.IsSimple() ? std::ranges::count(text, u' ') : 0;
    const double spacing = text.size() * state.GetCharSpacing() + blanks * state.GetWordSpacing();
    return (MeasureText(m_font, size, text) + spacing) * state.GetHorizontalScale() / 100;
}

void Typesetter::BeginText() {
    m_builder.Reset(&m_appearance.state);
    m_canvas.writer.WriteElement(m_builder.CreateTextBegin(m_font, GetSize()));
}

void Typesetter::WriteLine(std::u16string_view line, double x, double y, bool in_black) {
    if (line.empty())
        return;
    UString painted(line);
    if (std::ranges::any_of(line, IsRightToLeftChar))
        painted = ICU::TransformBidi(painted, IsMostlyRightToLeft(line));

    m_builder.Reset(&m_appearance.state);
    Element* run = m_builder.CreateTextRun(EncodeText(m_font, painted.View()), m_font, GetSize());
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

}  // namespace vnx::PDF
