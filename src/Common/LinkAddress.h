#pragma once

#include <string>
#include <string_view>

namespace vnx::Common {

/// Whether a page that a browser shows may link to the address: http, https, ftp, file and mailto.
/// All else, such as "javascript:", could run in the page. An address without a scheme doesn't count as safe either.
bool IsSafeLinkAddress(std::string_view address);

/// Percent-encodes what an address can't hold, such as blanks, braces and letters beyond ASCII (in UTF-8). What is
/// encoded already stays.
std::string EncodeLinkAddress(std::string_view address);

/// The address of a file in the same folder.
std::string EncodeFileAddress(std::string_view name);

}  // namespace vnx::Common
