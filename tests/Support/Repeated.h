#pragma once

#include <string>
#include <string_view>

namespace vnx::Test {

inline std::string Repeated(std::string_view text, size_t count) {
    std::string result;
    for (size_t i = 0; i < count; ++i)
        result += text;
    return result;
}

}  // namespace vnx::Test
