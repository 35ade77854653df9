#include "FontSupport/Sfnt.h"

#include <algorithm>
#include <bit>

#include "Common/ByteOrder.h"
#include "Common/Exception.h"
#include "Common/Limits.h"

namespace vnx::FontSupport::Sfnt {
namespace {

constexpr uint64_t e_header_size = 12;
constexpr uint64_t e_record_size = 16;

constexpr uint64_t Padded(uint64_t size) { return (size + 3) & ~uint64_t{3}; }

}  // namespace

Common::ByteSpan Slice(Common::ByteSpan data, uint64_t offset, uint64_t size) {
    VNX_CHECK(offset <= data.size() && size <= data.size() - offset, "Font data is cut short.");
    return data.subspan(offset, size);
}

uint32_t ReadNumber(Common::ByteSpan data, uint64_t offset, int size) {
    return static_cast<uint32_t>(Common::ReadBigEndian(Slice(data, offset, size), 0, size));
}

std::vector<Table> ReadTables(Common::ByteSpan file, uint64_t offset) {
    std::vector<Table> tables;
    for (uint32_t i = 0, count = ReadNumber(file, offset + 4, 2); i < count; ++i) {
        const auto record = Slice(file, offset + e_header_size + i * e_record_size, e_record_size);
        tables.push_back(
            {Common::AsText(record.first(4)), Slice(file, ReadNumber(record, 8, 4), ReadNumber(record, 12, 4))});
    }
    return tables;
}

std::vector<uint8_t> Assemble(std::string_view version, std::span<const Table> tables) {
    const uint64_t searched = std::bit_floor(std::max<uint64_t>(tables.size(), 1));
    std::vector<uint8_t> font(version.begin(), version.end());
    Common::AppendBigEndian(font, tables.size(), 2);
    Common::AppendBigEndian(font, searched * e_record_size, 2);
    Common::AppendBigEndian(font, std::countr_zero(searched), 2);
    Common::AppendBigEndian(font, (tables.size() - searched) * e_record_size, 2);

    uint64_t end = e_header_size + tables.size() * e_record_size;
    for (const Table& table : tables) {
        VNX_CHECK(end + table.data.size() <= Common::Limits::e_max_font_bytes, "The font program is too large.");
        font.insert(font.end(), table.tag.begin(), table.tag.end());
        Common::AppendBigEndian(font, Checksum(table.data), 4);
        Common::AppendBigEndian(font, end, 4);
        Common::AppendBigEndian(font, table.data.size(), 4);
        end += Padded(table.data.size());
    }

    font.reserve(end);
    for (const Table& table : tables) {
        font.insert(font.end(), table.data.begin(), table.data.end());
        font.resize(Padded(font.size()));
    }
    return font;
}

uint32_t Checksum(Common::ByteSpan data) {
    const size_t whole_words = data.size() & ~size_t{3};
    uint32_t sum = 0;
    for (size_t i = 0; i < whole_words; i += 4)
        sum += static_cast<uint32_t>(Common::ReadBigEndian(data, i, 4));
    for (size_t i = whole_words; i < data.size(); ++i)
        sum += uint32_t{data[i]} << (24 - 8 * (i % 4));
    return sum;
}

}  // namespace vnx::FontSupport::Sfnt
