#pragma once

#include <algorithm>

// The classes of characters that text extraction and search go by.
namespace vnx::PDF {

/// What parts words. Joiners and direction marks belong to theirs.
constexpr bool IsBlank(char16_t c) {
    return c == ' ' || c == '\t' || c == '\n' || c == '\r' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A) ||
           c == 0x202F || c == 0x205F || c == 0x3000;
}

/// What may split a word at a line's end; U+2E17 does so in black letter.
constexpr bool IsHyphen(char16_t c) {
    return c == '-' || c == 0xAD || c == 0x2010 || c == 0x2011 || c == 0x2E17 || c == 0xFF0D;
}

// Most documents need no more than ASCII, and so can do without the time in which the Unicode library is loaded.
bool IsLetter(char16_t c);
bool IsSmallLetter(char16_t c);
bool IsCapital(char16_t c);

constexpr bool IsPunctuation(char16_t c) {
    constexpr char16_t ranges[][2] = {
        {0x21,   0x2F  },
        {0x3A,   0x40  },
        {0x5B,   0x60  },
        {0x7B,   0x7E  },
        {0xAD,   0xAD  },
        {0x66A,  0x66D },
        {0x2010, 0x2027},
        {0x2030, 0x204D},
        {0x2190, 0x23FF},
        {0x3099, 0x309C},
        {0xFF01, 0xFF0F},
        {0xFF1A, 0xFF20},
        {0xFF40, 0xFF40},
        {0xFF5B, 0xFF5E},
    };
    return std::ranges::any_of(ranges, [c](const auto& range) { return c >= range[0] && c <= range[1]; });
}

/// Chinese and Japanese, with their full-width marks: written without blanks.
constexpr bool IsIdeographic(char16_t c) {
    return (c >= 0x2E80 && c < 0xA000) || (c >= 0xD840 && c < 0xD880) || (c >= 0xF900 && c < 0xFB00) ||
           (c >= 0xFF01 && c < 0xFFA0);
}

/// One of the ligatures that `Uni::DecomposeLigature` knows, or a place between them.
constexpr bool IsLigature(char16_t c) { return c >= 0xFB00 && c <= 0xFB17; }

}  // namespace vnx::PDF
