#include "Filters/FilterWriter.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "Common/Exception.h"
#include "Common/NumberText.h"
#include "Filters/FilterReader.h"

namespace vnx::Filters {
namespace {

template <class Integer>
void WriteDecimal(FilterWriter& writer, Integer value) {
    char digits[24];
    writer.WriteString({digits, std::to_chars(digits, std::end(digits), value).ptr});
}

}  // namespace

void FilterWriter::MakeRoom() {
    if (FillBuffer() == 0)
        VNX_THROW("Output stream is corrupt");
}

size_t FilterWriter::WriteBuffer(const void* buf, size_t buf_size) {
    for (size_t total = 0; total < buf_size;) {
        const size_t count = std::min(buf_size - total, Window().size());
        std::memcpy(mp_cur, static_cast<const uint8_t*>(buf) + total, count);
        mp_cur += count;
        total += count;
    }
    return buf_size;
}

void FilterWriter::WriteLine(std::string_view line, char eol) {
    WriteString(line);
    WriteUChar(eol);
}

void FilterWriter::WriteSigned(int64_t value) { WriteDecimal(*this, value); }

void FilterWriter::WriteUnsigned(uint64_t value) { WriteDecimal(*this, value); }

void FilterWriter::WriteNum(double value) {
    char text[Common::e_number_text_size];
    WriteString(Common::DoubleToAscii(value, text, sizeof text));
}

void FilterWriter::WriteHex(const void* buf, size_t buf_size) {
    constexpr const char* digits = "0123456789ABCDEF";
    for (const uint8_t byte : std::span(static_cast<const uint8_t*>(buf), buf_size)) {
        WriteUChar(digits[byte >> 4]);
        WriteUChar(digits[byte & 15]);
    }
}

void FilterWriter::WriteLittleEndian(uint64_t value, int size) {
    for (int i = 0; i < size; ++i, value >>= 8)
        WriteUChar(static_cast<uint8_t>(value));
}

void FilterWriter::WriteFilter(FilterReader& reader) {
    for (auto window = reader.Window(); !window.empty(); window = reader.Window())
        reader.Advance(WriteBuffer(window));
}

}  // namespace vnx::Filters
