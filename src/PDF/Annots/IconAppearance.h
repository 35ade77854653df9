#pragma once

#include <string_view>

#include "PDF/Annot.h"

namespace vnx::PDF::Annots {

inline constexpr double e_icon_size = 20;

/// A fixed drawing, as content for a square of `e_icon_size`.
struct NamedIcon {
    std::string_view name;
    std::string_view body;             ///< Begins with the annotation's colour as the fill colour.
    std::string_view background = {};  ///< Comes before that.
};

/// Makes the icon the normal appearance, upright on the page as displayed.
void WriteIconAppearance(Annot annot, const NamedIcon& icon);

}  // namespace vnx::PDF::Annots
