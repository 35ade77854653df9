#pragma once

#include "PDF/Font/Writing/OpenTypeCreator.h"

namespace vnx::CFF {

/// Writes web fonts. Browsers take the height of a line from the font's box, so that reaches down to the base
/// line and is at least an em high.
class HtmlOpenTypeCreator : public OpenTypeCreator {
public:
    HtmlOpenTypeCreator() : OpenTypeCreator(true) {}
};

}  // namespace vnx::CFF
