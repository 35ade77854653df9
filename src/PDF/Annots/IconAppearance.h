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

/// Makes the icon the normal appearance, turned so that it stands upright on a page with that rotation.
void WriteIconAppearance(Annot annot, const NamedIcon& icon, Page::Rotate rotation = Page::e_0);

}  // namespace vnx::PDF::Annots
