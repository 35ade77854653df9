#include "PDF/Annots/Typesetter.h"

#include <algorithm>

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Font/TextCodes.h"

namespace vnx::PDF::Annots {

using annotdetail::SetDeviceColor;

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

void Typesetter::WriteLineOf(std::u16string_view text, std::u16string_view line, double x, double y, bool in_black) {
    if (line.empty())
        return;
    m_builder.Reset(&m_appearance.state);
    Element* run = m_builder.CreateTextRun(EncodeText(m_font, ToPaintedOrder(line, text).View()), m_font, GetSize());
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
