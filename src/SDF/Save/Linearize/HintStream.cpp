#include "SDF/Save/Linearize/HintStream.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <utility>

#include "Filters/BitStream.h"

namespace vnx::SDF {
namespace {

using Unit = LinInfo::Unit;
using Units = std::span<const Unit>;

uint64_t GetLength(Units units) {
    uint64_t length = 0;
    for (const Unit& unit : units)
        length += unit.size;
    return length;
}

/// Units that are sorted by page, page by page.
std::vector<Units> SplitByPage(Units units) {
    std::vector<Units> pages;
    while (!units.empty()) {
        const auto end = std::ranges::upper_bound(units, units.front().users.page, {},
                                                  [](const Unit& unit) { return unit.users.page; });
        pages.emplace_back(units.begin(), end);
        units = {end, units.end()};
    }
    return pages;
}

/// One item of a table for all its entries. It is written as the differences from its least value.
struct Column {
    template <class Range, class GetValue>
    Column(const Range& entries, GetValue get_value) {
        for (const auto& entry : entries)
            values.push_back(std::invoke(get_value, entry));
        least = std::ranges::min(values);
        width = std::bit_width(std::ranges::max(values) - least);
    }

    std::vector<uint64_t> values;
    uint64_t least;
    int width;
};

class HintTables : public Filters::BitStreamWriterBase<HintTables> {
public:
    HintTables(const LinInfo& info, uint64_t position) : BitStreamWriterBase(0), m_info(info), m_position(position) {}

    void PutByte(uint8_t byte) { m_bytes.push_back(byte); }

    std::vector<uint8_t> Build(Obj& dict) {
        WritePageOffsets();
        BeginTable(dict, "S");
        WriteSharedObjects();
        if (const Units thumbnails = m_info.GetUnits(Section::e_thumbnail); !thumbnails.empty()) {
            BeginTable(dict, "T");
            WriteThumbnails(thumbnails);
        }
        for (const auto& [key, section] :
             {std::pair("O", Section::e_first_outlines), std::pair("O", Section::e_outlines),
              std::pair("E", Section::e_destinations)}) {
            if (const Units units = m_info.GetUnits(section); !units.empty()) {
                BeginTable(dict, key);
                WriteGeneric(units);
            }
        }
        return std::move(m_bytes);
    }

private:
    void BeginTable(Obj& dict, const char* key) const { dict.PutNumber(key, static_cast<double>(m_bytes.size())); }

    /// Hint tables count as if the hint stream weren't there.
    uint64_t GetPosition(const Unit& unit) const {
        return m_position + GetLength({m_info.GetFirstPage().data(), &unit});
    }

    void Write(uint64_t value, int width) {
        VNX_CHECK(width <= 32 && value >> width == 0, "The file is too large for hint tables.");
        WriteBits(static_cast<uint32_t>(value), width);
    }

    void WriteLeastAndWidth(const Column& column) {
        Write(column.least, 32);
        Write(column.width, 16);
    }

    void WriteColumn(const Column& column) {
        for (const uint64_t value : column.values)
            Write(value - column.least, column.width);
    }

    void WriteZeros(size_t count, int width) {
        while (count-- > 0)
            Write(0, width);
        PadToByte();
    }

    void WritePageOffsets() {
        constexpr int e_numerator_width = 4, e_denominator = 8;
        std::vector<Units> pages = SplitByPage(m_info.GetUnits(Section::e_page));
        pages.insert(pages.begin(), m_info.GetFirstPage());
        const Column counts(pages, &Units::size), lengths(pages, GetLength);
        size_t most_references = pages.front().size(), reference_count = 0;
        for (const std::vector<uint32_t>& references : m_info.shared_references) {
            most_references = std::max(most_references, references.size());
            reference_count += references.size();
        }
        const int count_width = std::bit_width(most_references);
        const int identifier_width = std::bit_width(pages.front().size() + m_info.GetUnits(Section::e_shared).size());

        Write(counts.least, 32);
        Write(m_position, 32);
        Write(counts.width, 16);
        WriteLeastAndWidth(lengths);
        Write(0, 32);  // nothing is said of content streams: offsets,
        Write(0, 16);
        Write(0, 32);  // and lengths
        for (const int item : {lengths.width, count_width, identifier_width, e_numerator_width, e_denominator})
            Write(item, 16);

        for (const Column* column : {&counts, &lengths}) {
            WriteColumn(*column);
            PadToByte();
        }
        for (const std::vector<uint32_t>& references : m_info.shared_references)
            Write(references.size(), count_width);
        PadToByte();
        for (const std::vector<uint32_t>& references : m_info.shared_references)
            for (const uint32_t identifier : references)
                Write(identifier, identifier_width);
        PadToByte();
        WriteZeros(reference_count, e_numerator_width);
        WriteZeros(pages.size(), lengths.width);
    }

    void WriteSharedObjects() {
        const Units first_page = m_info.GetFirstPage(), shared = m_info.GetUnits(Section::e_shared);
        std::vector<Unit> entries(first_page.begin(), first_page.end());
        entries.insert(entries.end(), shared.begin(), shared.end());
        const Column lengths(entries, &Unit::size);

        Write(shared.empty() ? 1 : shared.front().obj_num, 32);
        Write(shared.empty() ? 0 : GetPosition(shared.front()), 32);
        Write(first_page.size(), 32);
        Write(entries.size(), 32);
        Write(0, 16);  // every group is one object
        WriteLeastAndWidth(lengths);
        WriteColumn(lengths);
        PadToByte();
        WriteZeros(entries.size(), 1);  // none has a digest
    }

    void WriteThumbnails(Units units) {
        const std::vector<Units> pages = SplitByPage(units);
        const Column counts(pages, &Units::size), lengths(pages, GetLength);
        uint32_t next_page = 0;
        Column gaps(pages, [&](Units page) {
            const uint32_t index = page.front().users.page;
            return index - std::exchange(next_page, index + 1);
        });
        gaps.least = 0;
        gaps.width = std::bit_width(std::ranges::max(gaps.values));

        Write(units.front().obj_num, 32);
        Write(GetPosition(units.front()), 32);
        Write(pages.size(), 32);
        Write(gaps.width, 16);
        WriteLeastAndWidth(lengths);
        WriteLeastAndWidth(counts);
        WriteZeros(4, 32);  // thumbnails have no shared section
        WriteColumn(gaps);
        WriteColumn(counts);
        WriteColumn(lengths);
        PadToByte();
    }

    void WriteGeneric(Units units) {
        for (const uint64_t item :
             {uint64_t{units.front().obj_num}, GetPosition(units.front()), units.size(), GetLength(units)})
            Write(item, 32);
    }

    const LinInfo& m_info;
    const uint64_t m_position;
    std::vector<uint8_t> m_bytes;
};

}  // namespace

std::vector<uint8_t> BuildHintStream(const LinInfo& info, uint64_t position, Obj& dict) {
    return HintTables(info, position).Build(dict);
}

}  // namespace vnx::SDF
