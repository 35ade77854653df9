#pragma once

#include "PDF/Font/CMap/CMap.h"

namespace vnx::PDF::Fnt {

/// Each code has two bytes and stands for itself.
class CMapIdentity final : public CMap {
public:
    explicit CMapIdentity(bool horizontal) { m_is_horizontal = horizontal; }

    uint32_t MapToCID(uint32_t char_code) const override { return char_code; }

    Code MapToCID(std::span<const uint8_t> text) const override {
        if (text.size() == 1)
            return {text[0], text[0], 1};
        const uint32_t code = text[0] << 8 | text[1];
        return {code, code, 2};
    }

    size_t MapToUnicode(uint32_t char_code, std::span<char16_t> out) const override {
        if (!out.empty())
            out[0] = static_cast<char16_t>(char_code);
        return 1;
    }

    const char* GetName() const override { return m_is_horizontal ? "Identity-H" : "Identity-V"; }
};

}  // namespace vnx::PDF::Fnt
