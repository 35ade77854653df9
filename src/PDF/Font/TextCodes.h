#pragma once

#include <string>
#include <string_view>

#include "Common/UString.h"
#include "PDF/Font/Font.h"

// From Unicode to the character codes of a font: for text that we set ourselves.
namespace vnx::PDF {

/// `preferred` if it is a simple font that has all the characters, else an installed font of its name and style.
/// Control characters don't count. A font of another document is imported, once.
Font ChooseFontForText(SDF::SDFDoc& doc, const Font& preferred, const UString& text);

/// The codes of a composite font must be Unicode values. Control characters become blanks, and what a simple font
/// lacks is spelled as `UString::ConvertToAscii` does.
std::string EncodeText(const Font& font, std::u16string_view text);

/// Whether a text begins on the right: half of it is Hebrew or Arabic.
bool BeginsOnRight(std::u16string_view text);

/// A whole line, as it stands on the page from left to right. Hebrew and Arabic run the other way, their numbers not,
/// and Arabic letters are joined. The line begins where the text does that it belongs to.
UString ToPaintedOrder(std::u16string_view line, std::u16string_view text);
inline UString ToPaintedOrder(std::u16string_view line) { return ToPaintedOrder(line, line); }

/// The advance of the encoded text at that size, without any extra spacing.
double MeasureText(const Font& font, double size, std::u16string_view text);

}  // namespace vnx::PDF
