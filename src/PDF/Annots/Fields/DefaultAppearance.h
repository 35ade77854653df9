#pragma once

#include <string>
#include <string_view>

#include "PDF/Content/GStateImpl.h"
#include "PDF/Field.h"

namespace vnx::PDF::Annots {

/// What a /DA string says, as far as its syntax is sound.
struct DefaultAppearance {
    /// The string and the resources may be null. The second resources win over the first.
    explicit DefaultAppearance(const SDF::Obj* string, SDF::Obj* resources1 = nullptr, SDF::Obj* resources2 = nullptr);
    /// The field's own, or else the form's.
    explicit DefaultAppearance(const Field& field);

    GStateImpl state;       ///< without a font when the resources lack it
    std::string font_name;  ///< of the resource
    double font_size = 0;   ///< 0: as large as fits
};

/// An operand of a /DA string.
std::string FormatNumber(double value);
/// The content of a /DA string with another size where it selects a font.
std::string WithFontSize(std::string_view content, double size);

}  // namespace vnx::PDF::Annots
