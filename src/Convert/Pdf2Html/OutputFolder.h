#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

#include "Common/UString.h"

namespace vnx::pdf2html {

/// Does nothing for a folder that exists. The one that it is to stand in must exist.
void CreateFolder(const UString& path);

/// Writes a file below the folder, and makes the folders on the way. Either it is there whole, or as it was.
/// `before_replacing` runs when the new file is complete and only has to be put in place; it may still throw.
void WriteIntoFolder(const UString& folder, const std::string& path, std::span<const uint8_t> content,
                     const std::function<void()>& before_replacing = {});

}  // namespace vnx::pdf2html
