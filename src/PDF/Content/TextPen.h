#pragma once

#include "PDF/Element.h"

namespace vnx::PDF {

/// Where the pen stands in text space before a character of a text element, raised as the text is.
Point GetPenBefore(const Element& text, const CharData& character);

}  // namespace vnx::PDF
