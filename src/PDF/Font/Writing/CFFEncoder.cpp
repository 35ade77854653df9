#include "PDF/Font/Writing/CFFEncoder.h"

#include <charconv>
#include <cmath>
#include <string_view>

#include "Common/ByteOrder.h"
#include "Common/Numeric.h"

namespace vnx::CFF {
namespace {

constexpr int e_add = 0x0C0A, e_mul = 0x0C18;

}  // namespace

void CFFEncoder::WriteNumber(int64_t value, int size) { Common::AppendBigEndian(m_bytes, value, size); }

void CFFEncoder::WriteOperator(int op) { WriteNumber(op, op > 0xFF ? 2 : 1); }

/// The forms that DICTs and charstrings have in common. False when the value needs more than 16 bits.
bool CFFEncoder::WriteShortInt(int32_t value) {
    if (value >= -107 && value <= 107)
        WriteNumber(value + 139, 1);
    else if (value >= -1131 && value <= 1131)
        WriteNumber(value > 0 ? 0xF700 + (value - 108) : 0xFB00 + (-value - 108), 2);
    else if (value >= INT16_MIN && value <= INT16_MAX)
        WriteNumber(28 << 16 | (value & 0xFFFF), 3);
    else
        return false;
    return true;
}

void CFFEncoder::WriteDictInt(int32_t value) {
    if (WriteShortInt(value))
        return;
    WriteNumber(29, 1);
    WriteNumber(value, 4);
}

void CFFEncoder::WriteDictReal(double value) {
    if (const auto whole = Common::SaturateCast<int32_t>(value); whole == value || !std::isfinite(value))
        return WriteDictInt(whole);

    char text[32];
    const char* end = std::to_chars(text, std::end(text), value, std::chars_format::general, 6).ptr;
    std::vector<uint8_t> nibbles;
    for (const char* c = text; c != end; ++c) {
        if (*c == 'e')
            nibbles.push_back(*++c == '-' ? 0xC : 0xB);  // an exponent always has its sign
        else
            nibbles.push_back(*c == '.' ? 0xA : *c == '-' ? 0xE : *c - '0');
    }
    nibbles.resize((nibbles.size() + 2) & ~size_t{1}, 0xF);

    WriteNumber(30, 1);
    for (size_t i = 0; i < nibbles.size(); i += 2)
        WriteNumber(nibbles[i] << 4 | nibbles[i + 1], 1);
}

void CFFEncoder::WriteDictEntry(int op, std::initializer_list<double> operands) {
    for (const double operand : operands)
        WriteDictReal(operand);
    WriteOperator(op);
}

void CFFEncoder::WriteCharStringInt(int32_t value) {
    if (WriteShortInt(value))
        return;
    WriteCharStringInt(value >> 10);
    WriteCharStringInt(1024);
    WriteOperator(e_mul);
    WriteCharStringInt(value & 1023);
    WriteOperator(e_add);
}

void CFFEncoder::WriteCharStringNumber(double value) {
    const auto whole = Common::SaturateCast<int32_t>(std::floor(value));
    const double fraction = value - whole;
    if (!(fraction > 0 && fraction < 1)) {
        WriteCharStringInt(whole);
    } else if (whole >= INT16_MIN && whole <= INT16_MAX) {
        WriteNumber(255, 1);
        WriteNumber(static_cast<int64_t>(value * 65536), 4);
    } else {
        WriteCharStringInt(whole);
        WriteCharStringNumber(fraction);
        WriteOperator(e_add);
    }
}

void CFFEncoder::WriteIndex(std::span<const uint8_t> data, std::span<const uint32_t> ends) {
    WriteNumber(ends.size(), 2);
    if (ends.empty())
        return;
    WriteNumber(4, 1);
    WriteNumber(1, 4);
    for (const uint32_t end : ends)
        WriteNumber(end + 1, 4);
    WriteBytes(data);
}

void CFFEncoder::WriteIndex(std::span<const uint8_t> element) {
    const auto end = static_cast<uint32_t>(element.size());
    WriteIndex(element, {&end, 1});
}

}  // namespace vnx::CFF
