#pragma once

#include <map>
#include <string>
#include <vector>

namespace vnx::Test {

/// The path of the regular face of an installed family; packages.txt lists those that tests may ask for.
std::string FontPath(const std::string& family);

struct Charmap {
    int platform, encoding;
    std::map<int, int> glyphs;  ///< by code
};

/// The glyphs of DejaVu Sans, with these charmaps in place of its own, and with or without its glyph names.
/// Its glyphs 36 to 61 are the capitals.
std::string MakeTrueType(const std::vector<Charmap>& charmaps, bool has_glyph_names = false);

}  // namespace vnx::Test
