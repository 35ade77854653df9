#pragma once

#include <string>
#include <string_view>

#include "PDF/TextExtractor.h"

namespace vnx::PDF {

/// The value of the attribute "style" in the XML of a page and in the HTML of a selection.
/// `font_family` is written as it is given.
std::string FormatStyleAttribute(const TextExtractor::Style& style, std::string_view font_family);

}  // namespace vnx::PDF
