#pragma once

#include <string_view>

#include "Common/Export.h"
#include "Common/UString.h"

/// Names as people read and write them. In a file they are bytes, by custom UTF-8.
namespace vnx::SDF {

/// What is no UTF-8 is read as PDFDocEncoding. Two names can therefore have one text: compare texts to find a name.
VNX_API UString NameToText(std::string_view name);
/// UTF-8. Broken surrogate pairs become U+FFFD.
VNX_API std::string TextToName(const UString& text);

}  // namespace vnx::SDF
