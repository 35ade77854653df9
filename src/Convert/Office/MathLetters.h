#pragma once

#include <string>
#include <string_view>

namespace vnx::PDF::convert_detail {

/// PowerPoint writes the slanted and bold letters of formulas as characters of their own, which few fonts have. The
/// text with ordinary ones, for which the formula tells the same.
std::string UseOrdinaryLetters(std::string_view utf8);

}  // namespace vnx::PDF::convert_detail
