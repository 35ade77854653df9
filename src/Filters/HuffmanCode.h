#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace vnx::Filters {

/// The prefix code of one deflate block for one of its alphabets.
class HuffmanCode {
public:
    static constexpr size_t e_max_symbols = 286;

    struct Word {
        uint16_t bits;   ///< the first bit is the lowest, as deflate writes them
        uint8_t length;  ///< at most 15; 0 for a symbol that isn't used
    };

    /// `counts`: how often each symbol occurs.
    explicit HuffmanCode(std::span<const uint32_t> counts);

    Word operator[](size_t symbol) const { return m_words[symbol]; }

private:
    void AssignWords();

    std::array<Word, e_max_symbols> m_words{};
};

}  // namespace vnx::Filters
