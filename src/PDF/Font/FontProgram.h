#pragma once

#include <string>
#include <vector>

#include "FontSupport/FacePtr.h"
#include "PDF/PathData.h"

namespace vnx::PDF::Fnt {

/// An open font program, and the source of its glyph outlines. One thread at a time may use it.
class FontProgram {
public:
    /// `is_tricky`: its glyphs take shape only through their hinting instructions. Throws when it can't be opened.
    explicit FontProgram(std::vector<uint8_t> data, bool is_tricky = false);
    /// Null when the file holds no such face.
    static std::unique_ptr<FontProgram> OpenFile(const std::string& path, long index);

    FT_FaceRec_* GetFace() const { return m_face.get(); }
    /// Empty for one that was opened from a file.
    const std::vector<uint8_t>& GetData() const { return m_data; }
    uint16_t GetUnitsPerEm() const;
    /// Thousandths of an em, of a length in the font's units.
    double ToThousandths(double units) const { return units * 1000 / GetUnitsPerEm(); }

    /// Appends the outline in the font's units, the y axis pointing down; `embolden` widens its strokes by so many
    /// units. False when the glyph can't be loaded.
    bool GetOutline(uint32_t glyph, PathData& path, bool conics2cubics, int embolden = 0);

    /// The glyph's name, or nothing.
    std::string GetGlyphName(uint32_t glyph) const;
    /// The glyph of that name, else of the character that the name stands for; 0 when there is neither.
    uint32_t FindNamedGlyph(const char* name);

private:
    FontProgram(FT::FacePtr face, bool is_tricky);
    void PrepareHinting(bool is_tricky);

    std::vector<uint8_t> m_data;
    FT::FacePtr m_face;
    bool m_is_hinted = false;
};

}  // namespace vnx::PDF::Fnt
