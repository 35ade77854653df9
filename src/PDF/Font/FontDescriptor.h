#pragma once

#include <array>
#include <string>

#include "PDF/Font/FontProgram.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF::Fnt {

/// The entries of a font descriptor that describe its glyphs, in thousandths of an em.
struct FontDescriptor {
    FontDescriptor() = default;
    /// Measured on the program, through the charmap that is selected in it.
    explicit FontDescriptor(const FontProgram& program);

    /// Other entries of `descriptor` stay.
    void Write(SDF::Obj& descriptor) const;

    std::string font_name;  ///< not written when empty
    int flags = 0;
    std::array<int, 4> bbox{};
    double italic_angle = 0;
    int ascent = 0;
    int descent = 0;
    int cap_height = 0;
    int stem_v = 0;
    double avg_width = 0;
    double max_width = 0;
};

}  // namespace vnx::PDF::Fnt
