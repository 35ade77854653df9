#include "ZIP/ZIPEncode.h"

#include <libdeflate.h>

#include <algorithm>
#include <utility>

#include "Common/Exception.h"
#include "Crypto/AES.h"
#include "Platform/Process.h"

namespace vnx::Filters::zipencode {
namespace {

using namespace zip;
using Common::e_aes_block_size;

struct Field {
    uint64_t value;
    int size;
};

void WriteFields(FilterWriter& out, std::initializer_list<Field> fields) {
    for (const Field& field : fields)
        out.WriteLittleEndian(field.value, field.size);
}

/// The middle of a header, which is the same in both kinds.
void WriteDescription(FilterWriter& out, const FileEntry& entry) {
    WriteFields(out, {
                         {entry.version_needed,     2},
                         {entry.flags,              2},
                         {entry.method,             2},
                         {entry.time,               2},
                         {entry.date,               2},
                         {entry.crc,                4},
                         {entry.compressed_size,    4},
                         {entry.uncompressed_size,  4},
                         {entry.name.size(),        2},
                         {entry.extra_field.size(), 2}
    });
}

void WriteLocalHeader(FilterWriter& out, const FileEntry& entry) {
    out.WriteLittleEndian(e_local_header, 4);
    WriteDescription(out, entry);
    out.WriteString(entry.name);
    out.WriteBuffer(entry.extra_field);
}

void MoveLargeNumbersToExtraField(FileEntry& entry) {
    std::vector<uint8_t> field = {e_zip64_field_id, 0, 0, 0};
    for (uint64_t* number : {&entry.uncompressed_size, &entry.compressed_size, &entry.local_header_offset}) {
        if (*number < e_see_zip64)
            continue;
        for (int shift = 0; shift < 64; shift += 8)
            field.push_back(static_cast<uint8_t>(*number >> shift));
        field[2] += 8;
        *number = e_see_zip64;
    }
    if (field[2] > 0)
        entry.extra_field = std::move(field);
}

void WriteCentralHeader(FilterWriter& out, FileEntry entry) {
    MoveLargeNumbersToExtraField(entry);
    WriteFields(out, {
                         {e_central_header,      4},
                         {entry.version_made_by, 2}
    });
    WriteDescription(out, entry);
    WriteFields(out, {
                         {entry.comment.size(),      2},
                         {0,                         2},
                         {entry.internal_attributes, 2},
                         {entry.external_attributes, 4},
                         {entry.local_header_offset, 4}
    });
    out.WriteString(entry.name);
    out.WriteBuffer(entry.extra_field);
    out.WriteString(entry.comment);
}

/// For the directory that began at `offset` and ends here.
void WriteEndRecords(FilterWriter& out, uint64_t count, uint64_t offset, std::string_view comment) {
    const uint64_t end = out.Tell();
    uint64_t size = end - offset, disk = 0;
    if (offset >= e_see_zip64 || size >= e_see_zip64 || count >= e_see_zip64_short) {
        WriteFields(out, {
                             {e_zip64_end_record, 4},
                             {44,                 8},
                             {e_zip64_version,    2},
                             {e_zip64_version,    2},
                             {0,                  4},
                             {0,                  4},
                             {count,              8},
                             {count,              8},
                             {size,               8},
                             {offset,             8}
        });
        WriteFields(out, {
                             {e_zip64_locator, 4},
                             {0,               4},
                             {end,             8},
                             {1,               4}
        });
        disk = count = size = offset = e_see_zip64;
    }
    comment = comment.substr(0, e_see_zip64_short);
    WriteFields(out, {
                         {e_end_record,   4},
                         {disk,           2},
                         {disk,           2},
                         {count,          2},
                         {count,          2},
                         {size,           4},
                         {offset,         4},
                         {comment.size(), 2}
    });
    out.WriteString(comment);
}

/// Weak, but it is what the readers of our packages expect.
Common::AesBlock DeriveKey(std::string_view password, std::string_view name) {
    Common::AesBlock key;
    for (size_t i = 0; i < key.size(); ++i) {
        const size_t from_end = key.size() - i;
        key[i] = static_cast<uint8_t>(i | (i < password.size() ? password[i] : 0) |
                                      (from_end <= name.size() ? name[name.size() - from_end] : 0));
    }
    return key;
}

Common::AesBlock WriteRandomIV(FilterWriter& out) {
    Common::AesBlock iv;
    Platform::FillRandom(iv);
    out.WriteBuffer(iv);
    return iv;
}

}  // namespace

/// Writes an IV, then what it is given, encrypted and padded.
class ZIPEncode::Cipher : public BufFilter {
public:
    Cipher(FilterWriter& out, const Common::AesBlock& key)
        : BufFilter(nullptr, e_default_size, false),
          m_out(out),
          m_aes(Common::AesCbc::e_encrypt, key, WriteRandomIV(out)) {}

    const char* GetName() const override { return "ZIPCipher"; }

    void Flush() override {
        const size_t padding = e_aes_block_size - Count() % e_aes_block_size;
        std::fill_n(Begin(), padding, static_cast<uint8_t>(padding));
        Consume(padding);
        Drain();
    }

protected:
    /// The buffer is full or padded, so it holds whole blocks.
    size_t Process() override {
        m_aes.Process(Pending());
        m_out.WriteBuffer(Pending());
        return Buffer().size();
    }

private:
    FilterWriter& m_out;
    Common::AesCbc m_aes;
};

ZIPEncode::ZIPEncode(Filter* output) : BufFilter(nullptr, e_default_size, false) {
    SetOutput(output);
    m_window_size = 0;
}

ZIPEncode::~ZIPEncode() = default;

void ZIPEncode::AttachFilter(std::unique_ptr<Filter> output) {
    SetOutput(output.get());
    Filter::AttachFilter(std::move(output));
}

std::unique_ptr<Filter> ZIPEncode::ReleaseAttachedFilter() {
    m_output.CleanUp();
    SetOutput(nullptr);
    return Filter::ReleaseAttachedFilter();
}

void ZIPEncode::AddEntry(const FileEntry& description) {
    VNX_CHECK(GetAttachedFilter(), "The attached stream is corrupt");
    VNX_CHECK(
        std::max({description.name.size(), description.comment.size(), description.extra_field.size()}) <= UINT16_MAX,
        "Size out of range");
    CloseEntry();

    FileEntry& entry = m_entries.emplace_back(description);
    entry.method = m_method;
    entry.crc = 0;
    entry.local_header_offset = m_output.Tell();
    WriteLocalHeader(m_output, entry);

    if (m_method == e_deflated && m_deflater)
        m_deflater->Restart();  // its memory is large, and entries are many
    else if (m_method == e_deflated)
        m_deflater.emplace(m_level, true);
    if (!m_password.empty())
        mp_cipher = std::make_unique<Cipher>(m_output, DeriveKey(m_password, entry.name));
    m_to_cipher.AttachFilter(mp_cipher.get());
    Reset();
    m_is_entry_open = true;
}

size_t ZIPEncode::Process() {
    if (!m_is_entry_open)
        return 0;
    if (IsDeflating())
        m_deflater->Write(Pending(), DataWriter());
    else
        DataWriter().WriteBuffer(Pending());
    if (uint32_t& crc = m_entries.back().crc; !mp_cipher)
        crc = libdeflate_crc32(crc, Pending().data(), Pending().size());
    return Buffer().size();
}

void ZIPEncode::FinishEntryData() {
    Drain();
    m_is_entry_open = false;
    m_window_size = 0;
    if (IsDeflating())
        m_deflater->Finish(DataWriter());
    m_to_cipher.Flush();
    mp_cipher.reset();
}

void ZIPEncode::CloseEntry() {
    if (!m_is_entry_open)
        return;
    FinishEntryData();

    FileEntry& entry = m_entries.back();
    const int64_t end = m_output.Tell();
    entry.uncompressed_size = Count();
    entry.compressed_size =
        end - entry.local_header_offset - e_local_header_size - entry.name.size() - entry.extra_field.size();
    m_output.Flush();
    m_output.Seek(entry.local_header_offset);
    WriteLocalHeader(m_output, entry);
    m_output.Flush();
    m_output.Seek(end);
}

void ZIPEncode::RemoveLastEntry() {
    if (m_entries.empty())
        return;
    CloseEntry();
    m_high_water_mark = std::max<uint64_t>(m_high_water_mark, m_output.Tell());
    m_output.Seek(m_entries.back().local_header_offset);
    m_entries.pop_back();
}

uint64_t ZIPEncode::Finish() {
    if (!GetAttachedFilter())
        return 0;
    CloseEntry();

    const uint64_t offset = m_output.Tell();
    for (const FileEntry& entry : m_entries)
        WriteCentralHeader(m_output, entry);
    WriteEndRecords(m_output, m_entries.size(), offset, m_comment);
    m_output.Flush();

    m_entries.clear();
    m_comment.clear();
    const uint64_t end = m_output.Tell();
    return std::exchange(m_high_water_mark, 0) > end ? end : 0;
}

}  // namespace vnx::Filters::zipencode
