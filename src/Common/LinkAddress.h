#pragma once

#include <string_view>

namespace vnx::Common {

/// Whether a page that a browser shows may link to the address: http, https, ftp, file and mailto.
/// All else, such as "javascript:", could run in the page. An address without a scheme doesn't count as safe either.
bool IsSafeLinkAddress(std::string_view address);

}  // namespace vnx::Common
