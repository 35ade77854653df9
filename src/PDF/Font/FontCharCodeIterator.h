#pragma once

#include <cstdint>

#include "Common/Export.h"

namespace vnx::PDF {

class FontImpl;

/// Walks the character codes that the selected charmap of a font program knows. Good while the font lives.
class VNX_API FontCharCodeIterator {
public:
    /// The end.
    FontCharCodeIterator() = default;
    /// The first code of a font whose program is open.
    explicit FontCharCodeIterator(FontImpl& font);

    uint32_t operator*() const { return m_char_code; }
    FontCharCodeIterator& operator++();
    bool operator==(const FontCharCodeIterator& other) const {
        return m_char_code == other.m_char_code && (m_char_code == e_end || mp_font == other.mp_font);
    }

private:
    static constexpr uint32_t e_end = 0xFFFFFFFF;

    FontImpl* mp_font = nullptr;
    uint32_t m_char_code = e_end;
};

}  // namespace vnx::PDF
