#pragma once

// Changes a document token by token, half of the time. Random bytes mostly spoil the syntax and so never get past the
// parser; a lying number, a stray reference or an entry from another file reaches the code behind it.
// A target that reads documents includes this, once.

#include <algorithm>
#include <cstdint>
#include <random>
#include <string>
#include <string_view>
#include <vector>

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t max_size);

class TokenMutator {
public:
    TokenMutator(std::string& text, unsigned seed) : m_text(text), m_random(seed) {}

    void Mutate() {
        switch (Below(8)) {
            case 0:
                return Replace(FindWord("0123456789"), std::to_string(Below(24)));  // often a reference
            case 1:
                return Replace(FindWord("/"), Borrow(FindWord("/"), s_names));
            case 2:
                return Replace(FindWord("/0123456789"), e_values[Below(std::size(e_values))]);
            case 3:
                return InsertAt(FindEntry());
            case 4:
                return InsertAt(FindLine());
            case 5:
                return Replace(FindEntry(), "");
            default:
                return Replace(FindWord("0123456789"), e_numbers[Below(std::size(e_numbers))]);
        }
    }

private:
    struct Range {
        size_t begin = 0, length = 0;
    };

    static constexpr size_t e_longest_piece = 200, e_remembered_pieces = 4096;
    // clang-format off
    static constexpr const char* e_numbers[] = {
        "0", "1", "-1", "2", "3", "7", "16", "31", "32", "64", "255", "256", "-1000", "32767", "65535", "65536", "1000000",
        "2147483647", "-2147483648", "4294967295", "9223372036854775807", "0.5", "0.001", "0.0000001", "-0.00001",
        "340000000000000000000000000000000000000.0", "-99999999999999999999.0"};
    static constexpr const char* e_values[] = {"null", "true", "[]", "<<>>", "()", "/", "[0 0 0 0 0 0]", "1 0 R", "3 0 R"};
    // clang-format on

    size_t Below(size_t limit) { return m_random() % limit; }
    Range UpTo(size_t begin, size_t end) const {
        return begin < m_text.size() ? Range{begin, std::min({end, m_text.size(), begin + e_longest_piece}) - begin}
                                     : Range{};
    }

    /// A word of text that begins with one of the characters: what follows binary data is skipped.
    Range FindWord(std::string_view first) {
        size_t begin = Below(m_text.size());
        do
            begin = m_text.find_first_of(first, begin + 1);
        while (begin != std::string::npos && !IsBreak(m_text[begin - 1]) && m_text[begin] != '/');
        return UpTo(begin, m_text.find_first_of(" \r\n/[]<>()", begin + 1));
    }
    static bool IsBreak(char c) { return c == ' ' || c == '\n' || c == '['; }

    /// Roughly a key and its value.
    Range FindEntry() {
        const Range key = FindWord("/");
        return UpTo(key.begin, m_text.find_first_of("/>\n", key.begin + key.length + 2));
    }

    /// In content, an operator and its operands.
    Range FindLine() {
        const size_t begin = m_text.find('\n', Below(m_text.size()));
        return UpTo(begin, m_text.find('\n', begin + 1));
    }

    /// Remembers the range for later inputs, and gives one that this or an earlier input had.
    std::string Borrow(Range range, std::vector<std::string>& pieces) {
        if (pieces.size() < e_remembered_pieces)
            pieces.emplace_back(m_text, range.begin, range.length);
        else
            pieces[Below(pieces.size())].assign(m_text, range.begin, range.length);
        return pieces[Below(pieces.size())];
    }

    void InsertAt(Range place) {
        Replace({place.begin, 0}, Borrow(place, m_text[place.begin] == '/' ? s_entries : s_lines) + " ");
    }
    void Replace(Range range, std::string_view by) {
        if (range.begin > 0)
            m_text.replace(range.begin, range.length, by);
    }

    static inline std::vector<std::string> s_names, s_entries, s_lines;
    std::string& m_text;
    std::minstd_rand m_random;
};

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t max_size, unsigned seed) {
    std::string text(data, data + size);
    if (seed & 1 || text.find("obj") == std::string::npos)
        return LLVMFuzzerMutate(data, size, max_size);
    TokenMutator(text, seed >> 1).Mutate();
    return text.copy(reinterpret_cast<char*>(data), max_size);
}
