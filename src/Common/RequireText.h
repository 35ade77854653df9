#pragma once

#include <string_view>

#include "Common/Exception.h"
#include "Common/UString.h"

namespace vnx::Common {

/// For texts that callers give as plain pointers.
inline std::string_view RequireText(const char* text) {
    VNX_CHECK(text, "The text is null");
    return text;
}

/// The same for texts that a document keeps: UTF-8, or else PDFDocEncoding.
inline UString DecodeText(const char* text) {
    constexpr const char* utf8_mark = "\xEF\xBB\xBF";
    return {utf8_mark + std::string(RequireText(text)), UString::e_pdftext};
}

}  // namespace vnx::Common
