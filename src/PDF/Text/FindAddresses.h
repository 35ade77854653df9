#pragma once

#include <string_view>
#include <vector>

#include "icu/RegularExpression.h"

namespace vnx::PDF {

/// Web and e-mail addresses in a text in lower case.
/// A web address begins with "https://", "http://", "ftp://", "file://", "www." or "ftp.". It may hold groups in
/// parentheses, and doesn't end in punctuation. The host of an e-mail address has a full stop.
std::vector<ICU::TextRange> FindAddresses(std::u16string_view text);

/// Whether the whole text is an e-mail address, in letters of any case.
bool IsMailAddress(std::u16string_view text);

}  // namespace vnx::PDF
