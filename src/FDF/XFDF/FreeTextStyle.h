#pragma once

#include <string>

#include "SDF/Obj.h"

namespace vnx::FDF::xfdf {

/// How a free text looks: the font, size and colour that most of its appearance has, and its alignment.
struct FreeTextStyle {
    std::string style;       ///< "font: Helvetica 12pt;color: #000000;text-align:center"
    std::string text_color;  ///< "#000000"
};

/// What can't be found out stays empty.
FreeTextStyle ReadFreeTextStyle(SDF::Obj* annot);

}  // namespace vnx::FDF::xfdf
