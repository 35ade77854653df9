#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

/// The code words of ITU-T T.4 and T.6, as tables that are indexed by the next bits of the data.
namespace vnx::Filters::Fax {

struct Code {
    int16_t value = 0;
    uint8_t length = 0;  ///< 0: these bits start no code
};

template <int index_bits>
class CodeTable {
public:
    static constexpr int e_index_bits = index_bits;

    /// `words` are parted by blanks and stand for `value`, `value + step` and so on.
    constexpr CodeTable& Add(std::string_view words, int value, int step = 1) {
        for (size_t start = 0; start < words.size(); value += step) {
            const int length = static_cast<int>(std::min(words.find(' ', start), words.size()) - start);
            size_t first = 0;
            for (int i = 0; i < index_bits; ++i)
                first = first << 1 | (i < length && words[start + i] == '1');
            for (size_t i = 0; i < size_t{1} << (index_bits - length); ++i)
                m_codes[first + i] = {static_cast<int16_t>(value), static_cast<uint8_t>(length)};
            start += length + 1;
        }
        return *this;
    }

    constexpr Code operator[](uint32_t bits) const { return m_codes[bits]; }

private:
    std::array<Code, 1 << index_bits> m_codes{};
};

/// A run is any number of make-up codes, for multiples of this, and one terminating code for less.
inline constexpr int e_make_up_step = 64;

inline constexpr std::string_view long_make_up_words =
    "00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 000000010101 000000010110 "
    "000000010111 000000011100 000000011101 000000011110 000000011111";

inline constexpr auto white_runs =
    CodeTable<12>()
        .Add(
            "00110101 000111 0111 1000 1011 1100 1110 1111 10011 10100 00111 01000 001000 000011 110100 110101 "
            "101010 101011 0100111 0001100 0001000 0010111 0000011 0000100 0101000 0101011 0010011 0100100 0011000 "
            "00000010 00000011 00011010 00011011 00010010 00010011 00010100 00010101 00010110 00010111 00101000 "
            "00101001 00101010 00101011 00101100 00101101 00000100 00000101 00001010 00001011 01010010 01010011 "
            "01010100 01010101 00100100 00100101 01011000 01011001 01011010 01011011 01001010 01001011 00110010 "
            "00110011 00110100",
            0)
        .Add(
            "11011 10010 010111 0110111 00110110 00110111 01100100 01100101 01101000 01100111 011001100 011001101 "
            "011010010 011010011 011010100 011010101 011010110 011010111 011011000 011011001 011011010 011011011 "
            "010011000 010011001 010011010 011000 010011011",
            64, e_make_up_step)
        .Add(long_make_up_words, 1792, e_make_up_step);

inline constexpr auto black_runs =
    CodeTable<13>()
        .Add(
            "0000110111 010 11 10 011 0011 0010 00011 000101 000100 0000100 0000101 0000111 00000100 00000111 "
            "000011000 0000010111 0000011000 0000001000 00001100111 00001101000 00001101100 00000110111 00000101000 "
            "00000010111 00000011000 000011001010 000011001011 000011001100 000011001101 000001101000 000001101001 "
            "000001101010 000001101011 000011010010 000011010011 000011010100 000011010101 000011010110 000011010111 "
            "000001101100 000001101101 000011011010 000011011011 000001010100 000001010101 000001010110 000001010111 "
            "000001100100 000001100101 000001010010 000001010011 000000100100 000000110111 000000111000 000000100111 "
            "000000101000 000001011000 000001011001 000000101011 000000101100 000001011010 000001100110 000001100111",
            0)
        .Add(
            "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 000000110101 0000001101100 "
            "0000001101101 0000001001010 0000001001011 0000001001100 0000001001101 0000001110010 0000001110011 "
            "0000001110100 0000001110101 0000001110110 0000001110111 0000001010010 0000001010011 0000001010100 "
            "0000001010101 0000001011010 0000001011011 0000001100100 0000001100101",
            64, e_make_up_step)
        .Add(long_make_up_words, 1792, e_make_up_step);

/// The vertical modes have their offsets, -3 to 3, as values.
enum Mode { e_pass = 4, e_horizontal };
inline constexpr auto modes = CodeTable<7>().Add("0000010 000010 010 1 011 000011 0000011 0001 001", -3);

/// An end-of-line code is at least so many zeros, then a one.
inline constexpr int e_end_of_line_zeros = 11;

}  // namespace vnx::Filters::Fax
