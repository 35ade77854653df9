#pragma once

#include <string_view>

#include "Common/Exception.h"

namespace vnx::Common {

/// For texts that callers give as plain pointers.
inline std::string_view RequireText(const char* text) {
    VNX_CHECK(text, "The text is null");
    return text;
}

}  // namespace vnx::Common
