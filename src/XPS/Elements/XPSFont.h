#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "FontSupport/FacePtr.h"

namespace vnx::xps {

class Package;

/// Metrics of a font that is a part of a package, in hundredths of an em, as Indices has them.
class XPSFont {
public:
    /// `font_uri` may name the face of a collection behind "#". A font that can't be opened has no metrics.
    XPSFont(const Package& package, const std::string& font_uri);

    bool IsOpen() const { return mp_face != nullptr; }

    /// 0 when the font has none for the character.
    uint32_t FindGlyph(char16_t character) const;
    // These throw for a glyph that the font lacks.
    double GetHorizontalAdvance(uint32_t glyph) const;
    double GetVerticalAdvance(uint32_t glyph) const;
    double GetDescender() const;

private:
    double ToHundredths(double units) const;

    std::vector<uint8_t> m_program;  // the face reads from it
    FT::FacePtr mp_face;
};

}  // namespace vnx::xps
