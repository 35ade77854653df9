#include "ZIP/ZipFile.h"

#include <algorithm>

#include "Common/Ascii.h"
#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Common/Numeric.h"
#include "Filters/FlateDecode.h"
#include "Filters/StdFile.h"

namespace vnx::Filters::zip {
namespace {

constexpr const char* e_no_package = "File is not valid Package file";
constexpr const char* e_cut_short = "Unable to process the zip package.";
constexpr const char* e_bad_version = "File is not valid: ZIP version is incorrect";

class RecordReader : public FilterReader {
public:
    using FilterReader::FilterReader;

    void SeekTo(uint64_t offset) { Seek(Common::SaturateCast<int64_t>(offset)); }

    /// Bytes beyond the end read as 0xFF.
    template <class Number>
    Number Next() {
        uint64_t value = 0;
        for (size_t i = 0; i < sizeof(Number); ++i)
            value |= uint64_t{static_cast<uint8_t>(Get())} << 8 * i;
        return static_cast<Number>(value);
    }

    std::string NextText(size_t size, const char* failure) {
        std::string text(size, 0);
        VNX_CHECK(Read(text.data(), size) == size, failure);
        return text;
    }
};

struct Directory {
    uint64_t count, offset;
};

uint64_t FindEndRecord(RecordReader& reader) {
    constexpr uint64_t block_size = 4096;
    constexpr std::string_view signature = "PK\5\6";
    for (uint64_t end = reader.TotalFilterSize(); end > signature.size();) {
        const uint64_t start = std::max(end, block_size + 1) - block_size;  // an archive of nothing else is none
        reader.SeekTo(start);
        if (const size_t at = reader.NextText(end - start, e_no_package).rfind(signature); at != std::string::npos)
            return start + at;
        end = start + signature.size() - 1;
    }
    VNX_THROW(e_no_package);
}

/// The reader stands behind the locator's signature.
Directory ReadZip64EndRecord(RecordReader& reader) {
    constexpr const char* split = "File is not valid: ZIP cannot be splited into disks";
    const auto disk = reader.Next<uint32_t>();
    const auto offset = reader.Next<uint64_t>();
    const auto disk_count = reader.Next<uint32_t>();
    VNX_CHECK(disk == 0, "File is not valid: ZIP file cannot be split into disks");
    VNX_CHECK(disk_count <= 1, split);

    reader.SeekTo(offset);
    reader.Skip(14);  // signature, size, version made by
    VNX_CHECK(reader.Next<uint16_t>() == e_zip64_version, e_bad_version);
    VNX_CHECK(reader.Next<uint32_t>() == 0, split);
    reader.Skip(4);  // the directory's disk
    const auto count = reader.Next<uint64_t>();
    reader.Skip(16);  // the entries of all disks, the directory's size
    return {count, reader.Next<uint64_t>()};
}

Directory FindDirectory(RecordReader& reader) {
    constexpr uint64_t locator_size = 20;
    const uint64_t end_record = FindEndRecord(reader);
    reader.SeekTo(end_record + 4);
    const auto disk = reader.Next<uint16_t>();
    const auto directory_disk = reader.Next<uint16_t>();
    VNX_CHECK(disk == e_see_zip64_short || directory_disk == e_see_zip64_short || (disk == 0 && directory_disk <= 1),
              "File is not valid: ZIP cannot be split into disks");
    reader.Skip(2);  // the entries of this disk
    const auto count = reader.Next<uint16_t>();
    reader.Skip(4);  // the directory's size
    const auto offset = reader.Next<uint32_t>();

    if ((offset == e_see_zip64 || count == e_see_zip64_short) && end_record >= locator_size) {
        reader.SeekTo(end_record - locator_size);
        if (reader.Next<uint32_t>() == e_zip64_locator)
            return ReadZip64EndRecord(reader);
    }
    VNX_CHECK(offset != e_see_zip64, e_no_package);
    return {count, offset};
}

void TakeLargeNumbersFromExtraField(FileEntry& entry) {
    using Common::ReadLittleEndian;
    for (Common::ByteSpan rest = entry.extra_field; rest.size() >= 4;) {
        Common::ByteSpan data = rest.subspan(4, std::min<size_t>(ReadLittleEndian(rest, 2, 2), rest.size() - 4));
        const bool is_zip64 = ReadLittleEndian(rest, 0, 2) == e_zip64_field_id;
        rest = rest.subspan(4 + data.size());
        for (uint64_t* number : {&entry.uncompressed_size, &entry.compressed_size, &entry.local_header_offset}) {
            if (is_zip64 && *number == e_see_zip64 && data.size() >= 8) {
                *number = ReadLittleEndian(data, 0, 8);
                data = data.subspan(8);
            }
        }
    }
}

/// Reads a local or a central header.
FileEntry ReadHeader(RecordReader& reader, Signature kind) {
    const bool is_central = kind == e_central_header;
    FileEntry entry;
    VNX_CHECK(reader.Skip(4) == 4, e_cut_short);
    if (is_central)
        entry.version_made_by = reader.Next<uint16_t>();
    for (uint16_t* field : {&entry.version_needed, &entry.flags, &entry.method, &entry.time, &entry.date})
        *field = reader.Next<uint16_t>();
    entry.crc = reader.Next<uint32_t>();
    entry.compressed_size = reader.Next<uint32_t>();
    entry.uncompressed_size = reader.Next<uint32_t>();
    const auto name_length = reader.Next<uint16_t>();
    const auto extra_length = reader.Next<uint16_t>();
    const uint16_t comment_length = is_central ? reader.Next<uint16_t>() : 0;
    if (is_central) {
        reader.Skip(2);  // the disk
        entry.internal_attributes = reader.Next<uint16_t>();
        entry.external_attributes = reader.Next<uint32_t>();
        entry.local_header_offset = reader.Next<uint32_t>();
    }

    entry.name = Ascii::ToLowerCase(reader.NextText(name_length, e_cut_short));
    const std::string extra = reader.NextText(extra_length, is_central ? "Unable to read zip file" : e_cut_short);
    entry.extra_field.assign(extra.begin(), extra.end());
    entry.comment = reader.NextText(comment_length, e_cut_short);
    TakeLargeNumbersFromExtraField(entry);
    return entry;
}

}  // namespace

ZipFile::ZipFile(const UString& path) : ZipFile(std::make_unique<StdFile>(path)) {}

ZipFile::ZipFile(std::unique_ptr<Filter> input) : mp_input(std::move(input)) {
    RecordReader reader(*mp_input);
    const Directory directory = FindDirectory(reader);
    reader.SeekTo(directory.offset);
    for (uint64_t i = 0; i < directory.count; ++i) {
        FileEntry entry = ReadHeader(reader, e_central_header);
        if (entry.IsDirectory())
            continue;
        m_index_by_name.emplace(entry.name, m_entries.size());
        m_entries.push_back(std::move(entry));
    }
}

const FileEntry* ZipFile::GetFileEntry(std::string_view name) const {
    const auto found = m_index_by_name.find(Ascii::ToLowerCase(name.substr(name.starts_with('/'))));
    return found == m_index_by_name.end() ? nullptr : &m_entries[found->second];
}

std::unique_ptr<Filter> ZipFile::GetEntryStream(std::string_view name) const {
    const FileEntry* const entry = GetFileEntry(name);
    return entry ? GetEntryStream(*entry) : nullptr;
}

std::unique_ptr<Filter> ZipFile::GetEntryStream(const FileEntry& entry) const {
    std::unique_ptr<Filter> data = mp_input->CreateInputIterator();
    RecordReader reader(*data);
    reader.SeekTo(entry.local_header_offset);
    const FileEntry local = ReadHeader(reader, e_local_header);
    VNX_CHECK(local.version_needed == 10 || local.version_needed == 20 || local.version_needed == e_zip64_version,
              e_bad_version);
    VNX_CHECK(local.method == e_stored || local.method == e_deflated, "Unsupported compression format");

    reader.Seek(reader.Tell());
    data->SetStreamLength(entry.compressed_size);
    return local.method == e_stored ? std::move(data) : std::make_unique<FlateDecode>(std::move(data), true);
}

}  // namespace vnx::Filters::zip
