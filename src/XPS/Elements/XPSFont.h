#pragma once

#include <cstdint>
#include <span>

#include "FontSupport/FacePtr.h"
#include "XPS/Package.h"

namespace vnx::xps {

/// Metrics of a font that is a part of a package, in hundredths of an em, as Indices has them.
class XPSFont {
public:
    /// Throws when it can't be opened.
    explicit XPSFont(Package::Font font);

    std::span<const uint8_t> GetProgram() const { return m_font.program; }
    uint32_t GetFaceIndex() const { return m_font.face_index; }
    /// With its best charmap selected.
    FT_FaceRec_* GetFace() const { return mp_face.get(); }

    /// 0 when the font has none for the character.
    uint32_t FindGlyph(char32_t character) const;
    // These throw for a glyph that the font lacks.
    double GetHorizontalAdvance(uint32_t glyph) const;
    double GetVerticalAdvance(uint32_t glyph) const;
    double GetDescender() const;

private:
    double ToHundredths(double units) const;

    Package::Font m_font;  // the face reads from it
    FT::FacePtr mp_face;
};

}  // namespace vnx::xps
