#pragma once

#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "PDF/Font/Font.h"
#include "PDF/Font/Writing/XPSFont.h"

namespace vnx::pdf2xps {

/// Which fonts a converter writes in place of those of a document, and what they must hold.
///
/// A font can have several: once one is written, or has no free codes left, characters that it lacks go to a successor.
/// So ask for each character, and begin a new run of text where the answer names another font.
class PDF2XPSFontMap {
public:
    struct Options {
        bool keeps_programs =
            false;  ///< embedded TrueType and OpenType files that are complete are written as they are
        bool includes_type3 = false;     ///< `PopPending` gives them too
        bool ignores_tounicode = false;  ///< and a character that has no text without it gets its code as text
    };
    struct UsedChar {
        XPSFont& font;
        const XPSFont::CharRecord& record;
    };

    PDF2XPSFontMap() = default;
    explicit PDF2XPSFontMap(const Options& options) : m_options(options) {}

    /// `code_length` is the number of bytes that the code takes in a string.
    UsedChar AddChar(const PDF::Font& font, uint32_t char_code, int code_length = 1);

    /// The font that had the last new character of `font`, or null.
    XPSFont* Find(const PDF::Font& font) const;
    /// In the order of their first characters, which is also that of their numbers.
    const std::deque<std::unique_ptr<XPSFont>>& GetFonts() const { return m_fonts; }

    /// The next font to write, or null. It takes no more characters.
    XPSFont* PopPending();
    /// Protects the fonts that are there now from `DiscardSinceMark`.
    void SetMark() { m_mark = m_fonts.size(); }
    /// Forgets the fonts that came since the mark and weren't written. Their numbers aren't used again.
    void DiscardSinceMark();
    void Clear() { *this = PDF2XPSFontMap(m_options); }

private:
    XPSFont& Create(const PDF::Font& font);

    Options m_options;
    std::deque<std::unique_ptr<XPSFont>> m_fonts;
    std::map<const SDF::Obj*, XPSFont*> m_current;  ///< by font dictionary: the one that takes new characters
    uint32_t m_next_index = 0;
    size_t m_written = 0;
    size_t m_mark = 0;
};

/// The program that is embedded for the font, if it is a complete TrueType or OpenType file; else empty.
std::vector<uint8_t> GetCompleteProgram(const PDF::Font& font);

}  // namespace vnx::pdf2xps
