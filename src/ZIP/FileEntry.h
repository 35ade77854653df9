#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Common/Export.h"

namespace vnx::Filters::zip {

enum CompressionMethod : uint16_t { e_stored = 0, e_deflated = 8 };

/// Among an entry's flags.
inline constexpr uint16_t e_encrypted = 1;

enum Signature : uint32_t {
    e_local_header = 0x04034B50,
    e_central_header = 0x02014B50,
    e_end_record = 0x06054B50,
    e_zip64_end_record = 0x06064B50,
    e_zip64_locator = 0x07064B50,
};

/// In a field of 32 or 16 bits: the number is in a Zip64 record.
inline constexpr uint64_t e_see_zip64 = 0xFFFFFFFF;
inline constexpr uint64_t e_see_zip64_short = 0xFFFF;
inline constexpr uint16_t e_zip64_field_id = 1;
inline constexpr uint16_t e_zip64_version = 45;
inline constexpr uint64_t e_local_header_size = 30;

/// What an archive's directory says about one file.
struct VNX_API FileEntry {
    /// Throws when there is no name.
    bool IsDirectory() const;
    /// The name without its folders.
    std::string GetFileName() const { return name.substr(name.rfind('/') + 1); }
    uint32_t GetDosDateTime() const { return uint32_t{date} << 16 | time; }
    /// In local time, as the format has it.
    void SetCurrentTime();

    std::string name;
    std::string comment;
    std::vector<uint8_t> extra_field;
    uint16_t version_made_by = 20;
    uint16_t version_needed = 20;
    uint16_t flags = 0;
    uint16_t method = e_stored;
    uint16_t time = 0;
    uint16_t date = 0;
    uint16_t internal_attributes = 0;
    uint32_t external_attributes = 0x81B40000;  ///< a regular file with the mode 0664
    uint32_t crc = 0;
    uint64_t compressed_size = 0;
    uint64_t uncompressed_size = 0;
    uint64_t local_header_offset = 0;
};

}  // namespace vnx::Filters::zip
