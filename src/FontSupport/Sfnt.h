#pragma once

#include <string_view>
#include <vector>

#include "Common/ByteSpan.h"

/// The container of TrueType and OpenType fonts: a directory of tagged tables, all numbers big-endian.
namespace vnx::FontSupport::Sfnt {

struct Table {
    std::string_view tag;
    Common::ByteSpan data;
};

/// These throw when the bytes asked for lie outside the data.
Common::ByteSpan Slice(Common::ByteSpan data, uint64_t offset, uint64_t size);
uint32_t ReadNumber(Common::ByteSpan data, uint64_t offset, int size);

/// The tables of the font whose directory starts at `offset`.
std::vector<Table> ReadTables(Common::ByteSpan file, uint64_t offset);
/// A font file of the tables, in their order. `version` has four bytes.
std::vector<uint8_t> Assemble(std::string_view version, std::span<const Table> tables);
/// The sum of the 32-bit words, the last one filled up with zeros.
uint32_t Checksum(Common::ByteSpan data);

}  // namespace vnx::FontSupport::Sfnt
