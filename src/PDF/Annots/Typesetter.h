#pragma once

#include <set>
#include <string_view>

#include "PDF/Annots/Fields/DefaultAppearance.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"

namespace vnx::PDF::Annots {

/// Where the text of a widget goes: a box from the origin, as the text sees it.
struct FieldBox {
    double width, height;
    double border;               ///< the width that it takes on each side within the box
    double hidden;               ///< and how much more of the widget it covers around the box
    Common::Matrix2D to_writer;  ///< from the box to the space that the writer is in
};

/// How far letters reach below and above their baseline, in font sizes.
struct LetterHeight {
    double below = 0, above = 0;
};

/// The content stream that the text of a widget is written to. Its document need not be the widget's.
struct FieldCanvas {
    SDF::SDFDoc& doc;
    ElementWriter& writer;
    FieldBox box;
    double opacity = 1;          ///< of the letters
    bool* lacks_text = nullptr;  ///< set where the box cuts text off, or no font has its letters
};

/// Measures and writes single lines in the default appearance of a field.
class Typesetter {
public:
    /// `characters` are all that will be written.
    Typesetter(const Field& field, const UString& characters, const FieldCanvas& canvas);

    const FieldBox& GetBox() const { return m_canvas.box; }
    const Font& GetFont() const { return m_font; }
    /// 0 while it is left to the layout.
    double GetSize() const { return m_appearance.font_size; }
    void SetSize(double size) { m_appearance.font_size = size; }
    /// 0 when the field names none.
    double GetLeading() const { return m_appearance.state.GetLeading(); }

    double Measure(std::u16string_view text) const { return Measure(text, GetSize()); }
    double Measure(std::u16string_view text, double size) const;

    /// Of the letters as they are drawn, whatever the font says of itself.
    LetterHeight MeasureHeight(std::u16string_view line) const;

    void BeginText();
    /// The line is in reading order; (x, y) is the left end of its baseline.
    void WriteLine(std::u16string_view line, double x, double y, bool in_black = false) {
        WriteLineOf(line, line, x, y, in_black);
    }
    /// The same for one of several lines of a text.
    void WriteLineOf(std::u16string_view text, std::u16string_view line, double x, double y, bool in_black = false);
    void EndText();
    /// Outside of a text object.
    void FillRect(const CommonRect& rect, const ColorPt& rgb);

private:
    std::set<uint32_t> CollectCodes(std::u16string_view line) const;
    bool HasLetters(std::u16string_view text) const;

    const FieldCanvas& m_canvas;
    DefaultAppearance m_appearance;
    Font m_font;
    ElementBuilder m_builder;
};

}  // namespace vnx::PDF::Annots
