#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vnx::Layout {

class iDescriptionWriter;

/// How a text is drawn. Setters return the style itself.
class SimpleTextStyle {
public:
    const std::string& GetFontFace() const { return m_font_face; }
    double GetPointSize() const { return m_point_size; }
    uint32_t GetColor() const { return m_color; }  ///< 0xAARRGGBB
    bool GetUnderline() const { return m_underline; }
    bool GetStrikeThrough() const { return m_strike_through; }
    bool GetBold() const { return m_bold; }
    bool GetItalic() const { return m_italic; }

    /// Throws when the name is empty.
    SimpleTextStyle& SetFontFace(std::string_view face);
    SimpleTextStyle& SetPointSize(double size) { return Set(m_point_size, size); }
    SimpleTextStyle& SetColor(uint32_t color) { return Set(m_color, color); }
    SimpleTextStyle& SetUnderline(bool underline) { return Set(m_underline, underline); }
    SimpleTextStyle& SetStrikeThrough(bool strike_through) { return Set(m_strike_through, strike_through); }
    SimpleTextStyle& SetBold(bool bold) { return Set(m_bold, bold); }
    SimpleTextStyle& SetItalic(bool italic) { return Set(m_italic, italic); }

    void Describe(iDescriptionWriter& writer) const;

    bool operator==(const SimpleTextStyle&) const = default;

private:
    template <class Field>
    SimpleTextStyle& Set(Field& field, Field value) {
        field = value;
        return *this;
    }

    std::string m_font_face;
    double m_point_size = 12;
    uint32_t m_color = 0xFF000000;
    bool m_underline = false;
    bool m_strike_through = false;
    bool m_bold = false;
    bool m_italic = false;
};

}  // namespace vnx::Layout
