#pragma once

#include <string>
#include <string_view>

namespace vnx::PDF::convert_detail {

/// On slides, LibreOffice leaves out every formula that doesn't have its box to itself. The slide with these written
/// into the text around them, as "(a+b)/2" or with raised exponents.
std::string WriteFormulasIntoText(std::string_view slide);

}  // namespace vnx::PDF::convert_detail
