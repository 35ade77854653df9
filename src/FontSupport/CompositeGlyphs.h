#pragma once

#include <cstdint>
#include <vector>

struct FT_FaceRec_;

namespace vnx::FT {

/// Glyphs of TrueType fonts may consist of others, and these again. FreeType follows all parts, and sixty small glyphs
/// that each draw the one before twice have 2^60. If the face has glyphs with more parts than any sound font, this
/// gives its font file with those glyphs empty, else nothing.
std::vector<uint8_t> EmptyEndlessGlyphs(FT_FaceRec_* face);

}  // namespace vnx::FT
