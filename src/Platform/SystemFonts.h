#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Common/UString.h"

namespace vnx::Platform {

/// A font as a program asks for it. The fields and their values are those that metafiles store.
struct SystemFontRequest {
    enum CharSet : uint8_t {
        e_ansi = 0,
        e_default = 1,
        e_symbol = 2,
        e_shift_jis = 128,
        e_hangul = 129,
        e_gb2312 = 134,
        e_big5 = 136,
        e_greek = 161,
        e_hebrew = 177,
        e_arabic = 178,
        e_russian = 204,
        e_thai = 222
    };
    enum PitchAndFamily : uint8_t { e_fixed_pitch = 0x01, e_roman = 0x10, e_swiss = 0x20, e_family_mask = 0xF0 };

    int32_t height = 0;
    int32_t width = 0;
    int32_t escapement = 0;
    int32_t orientation = 0;
    int32_t weight = 0;  ///< 100 to 900; 0 means 400
    bool italic = false;
    bool underline = false;
    bool strike_out = false;
    uint8_t char_set = e_ansi;
    uint8_t pitch_and_family = 0;
    UString family;
};

/// One installed face. Its texts are UTF-8 and stay good until the process ends.
struct SystemFont {
    std::vector<std::string_view> families;  ///< at least one; the others are translations or narrower families
    std::string_view style;
    std::string_view full_name;
    std::string_view postscript_name;
    std::string_view path;
    int index = 0;     ///< in a collection; the upper 16 bits choose an instance of a variable font
    int weight = 400;  ///< 100 to 900
    int width = 100;   ///< in percent of the family's normal width
    bool italic = false;
};

/// In the units of the height that was asked for, but for `em_square` and the angle.
struct SystemFontMetrics {
    int em_square = 0;  ///< the font's own units to the em
    int ascent = 0;
    int descent = 0;  ///< negative below the base line
    int line_gap = 0;
    int cell_ascent = 0;  ///< these two as Windows measures text, the second positive below the base line
    int cell_descent = 0;
    int left = 0, bottom = 0, right = 0, top = 0;
    int average_width = 0;
    int max_width = 0;
    int underline_position = 0;
    int underline_thickness = 0;
    int strike_out_position = 0;
    int strike_out_thickness = 0;
    double italic_angle = 0;
    bool fixed_pitch = false;
};

/// The scalable fonts of this machine. They are listed at the first call, which takes several milliseconds: don't ask
/// on a path that can do without. Names are compared by their letters and digits, ignoring case.
namespace SystemFonts {

std::span<const SystemFont> List();

/// The face of that family, or else of one with the same metrics (Liberation Sans for Arial), that is nearest in
/// style. Null when there is none.
const SystemFont* FindFamily(std::string_view family, int weight, bool italic);
/// The face with that PostScript name or full name, or null.
const SystemFont* FindFace(std::string_view name);
/// As `FindFamily`, of the first family whose name begins with `prefix`.
const SystemFont* FindFamilyByPrefix(std::string_view prefix, int weight, bool italic);
/// The family asked for if it serves the character set, else one that fits character set, pitch and kind.
/// Null only when no font is installed.
const SystemFont* Match(const SystemFontRequest& request);
/// A face like the one asked for that has a glyph for `character`, or null.
const SystemFont* MatchCharacter(const SystemFontRequest& request, char32_t character);

/// The folders and files that programs read to find fonts: the fonts themselves, the configuration and its caches.
std::vector<std::string> ListPlaces();

/// The whole file: of a collection, `font.index` is the member. Throws when it can't be read.
std::vector<uint8_t> ReadProgram(const SystemFont& font);
/// For an em of `height` units. Throws when the font can't be read.
SystemFontMetrics GetMetrics(const SystemFont& font, int height);

}  // namespace SystemFonts
}  // namespace vnx::Platform
