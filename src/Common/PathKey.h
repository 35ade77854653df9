#pragma once

#include <string>

#include "Common/UString.h"

namespace vnx::Common {

/// The path as the system takes it: UTF-8, up to the first zero unit.
std::string ToPath(const UString& path);

/// The absolute path, links resolved, as a text fit for a file name: separators and punctuation become "_".
UString NormalizePath(const UString& path);

/// NormalizePath, or 16 hexadecimal digits of its hash when it is longer than 100 characters.
UString PathToCacheKey(const UString& path);

}  // namespace vnx::Common
