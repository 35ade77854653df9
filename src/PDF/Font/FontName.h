#pragma once

#include <string>
#include <string_view>

namespace vnx::PDF::Fnt {

/// What a base-font name says: "ABCDEF+Arial,BoldItalic" is the family Arial, bold and italic.
struct FontName {
    /// A style that the caller knows of is added to that of the name.
    explicit FontName(std::string_view name, bool known_bold = false, bool known_italic = false);

    /// "Bold", "Italic", "BoldItalic" or nothing.
    std::string GetStyleWords() const { return std::string(bold ? "Bold" : "") + (italic ? "Italic" : ""); }

    std::string family;  ///< letters and digits only; it keeps a style that is neither bold nor italic
    std::string style;   ///< as written after the comma or hyphen
    bool bold;
    bool italic;
};

/// Whether the name begins like "ABCDEF+", as those of subsets do.
bool HasSubsetTag(std::string_view name);
std::string_view WithoutSubsetTag(std::string_view name);

/// Of ASCII; other bytes count as neither letters nor digits.
std::string KeepLettersAndDigits(std::string_view text);

}  // namespace vnx::PDF::Fnt
