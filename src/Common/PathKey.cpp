#include "Common/PathKey.h"

#include <cstdio>
#include <filesystem>

#include "Common/Exception.h"
#include "Common/Unicode.h"

namespace vnx::Common {

std::string ToPath(const UString& path) { return Uni::FromUTF16Native(path.GetBuffer()); }

UString NormalizePath(const UString& path) {
    namespace fs = std::filesystem;
    const std::string full = TranslateExceptions([&] {
        const fs::path given = fs::current_path() / ToPath(path);
        std::error_code unknown;
        return (fs::exists(given, unknown) ? fs::canonical(given) : given).native();
    });

    UString key;
    bool is_in_gap = false;
    for (const char byte : full) {
        const bool is_separator = std::string_view("?%*:|\"<>. \\/").find(byte) != std::string_view::npos;
        if (!is_separator || !is_in_gap)
            key.PushBack(is_separator ? '_' : static_cast<uint8_t>(byte));
        is_in_gap = is_separator;
    }
    return key;
}

UString PathToCacheKey(const UString& path) {
    const UString key = NormalizePath(path);
    if (key.GetLength() <= 100 && key.ConvertToUtf8().size() <= 240)
        return key;
    unsigned long long hash = 1125899906842597;
    for (const char16_t unit : key)
        hash = hash * 31 + unit;
    char digits[17];
    std::snprintf(digits, sizeof digits, "%016llX", hash);
    return digits;
}

}  // namespace vnx::Common
