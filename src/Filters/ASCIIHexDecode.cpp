#include "Filters/ASCIIHexDecode.h"

#include <array>

namespace vnx::Filters {
namespace {

constexpr int8_t e_no_digit = -1;
constexpr int8_t e_space = -2;

/// By character plus 1, so that the end of the input has an entry.
constexpr auto digit_values = [] {
    std::array<int8_t, 257> values{};
    values.fill(e_no_digit);
    for (const char space : {'\b', '\t', '\n', '\v', '\f', '\r', ' '})
        values[space + 1] = e_space;
    for (int8_t value = 0; value < 16; ++value)
        values["0123456789abcdef"[value] + 1] = values["0123456789ABCDEF"[value] + 1] = value;
    return values;
}();

}  // namespace

/// 0 once the data has ended.
inline int ASCIIHexDecode::NextDigit() {
    int value = e_space;
    while (value == e_space)
        value = digit_values[m_source.Get() + 1];
    m_is_finished = value == e_no_digit;
    return m_is_finished ? 0 : value;
}

size_t ASCIIHexDecode::Process() {
    const std::span<uint8_t> out = Buffer();
    size_t size = 0;
    while (!m_is_finished && size < out.size()) {
        const int high = NextDigit();
        if (!m_is_finished)
            out[size++] = static_cast<uint8_t>(high << 4 | NextDigit());
    }
    return size;
}

}  // namespace vnx::Filters
