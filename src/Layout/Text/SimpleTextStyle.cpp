#include "Layout/Text/SimpleTextStyle.h"

#include "Layout/LayoutException.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {

SimpleTextStyle& SimpleTextStyle::SetFontFace(std::string_view face) {
    LAYOUT_CHECK(face.size() != 0);
    m_font_face = face;
    return *this;
}

void SimpleTextStyle::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "iTextStyle");
    writer.WriteDouble("PointSize", m_point_size);
    writer.WriteText("FontFace", m_font_face);
    writer.WriteBool("Bold", m_bold);
    writer.WriteBool("Italic", m_italic);
    writer.WriteBool("Underline", m_underline);
    writer.WriteBool("StrikeThrough", m_strike_through);
    const auto color = writer.AddChild("Color");
    color->WriteUnsigned("Red", m_color >> 16 & 0xFF);
    color->WriteUnsigned("Green", m_color >> 8 & 0xFF);
    color->WriteUnsigned("Blue", m_color & 0xFF);
    color->WriteUnsigned("Alpha", m_color >> 24);
}

}  // namespace vnx::Layout
