#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "Common/UString.h"

namespace vnx::pdf2html {

/// Does nothing for a folder that exists. The one that it is to stand in must exist.
void CreateFolder(const UString& path);

/// Writes a file below the folder, and makes the folders on the way. Either it is there whole, or as it was.
void WriteIntoFolder(const UString& folder, const std::string& path, std::span<const uint8_t> content);

}  // namespace vnx::pdf2html
