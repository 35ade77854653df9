#pragma once

#include <optional>

#include "Filters/BufFilter.h"
#include "Filters/Deflater.h"
#include "Filters/FilterWriter.h"
#include "ZIP/FileEntry.h"

namespace vnx::Filters::zipencode {

using zip::FileEntry;

/// Writes a ZIP archive to an output that can seek. Add an entry, write its bytes into this filter and flush that
/// writer, and so on; end with Finish, which the destructor does not do.
class VNX_API ZIPEncode : public BufFilter {
public:
    /// Doesn't own the output, unlike AttachFilter.
    explicit ZIPEncode(Filter* output = nullptr);
    ~ZIPEncode() override;
    void SetOutput(Filter* output) { m_output.AttachFilter(output); }

    // These two hold for the entries that are added afterwards.
    void SetMethod(zip::CompressionMethod method) { m_method = method; }
    /// Our own encryption, with AES: other programs can't open such entries. Empty for none.
    void SetPassword(std::string password) { m_password = std::move(password); }
    void SetComment(std::string comment) { m_comment = std::move(comment); }

    /// Closes the entry before. The method, the checksum, the sizes and the offset are filled in here.
    void AddEntry(const FileEntry& entry);
    void CloseEntry();
    /// The next entry takes its place.
    void RemoveLastEntry();
    /// Writes the directory. Returns the length to cut the output to if removed entries left bytes behind it, else 0.
    uint64_t Finish();

    const char* GetName() const override { return "ZIPEncode"; }
    const char* GetDecodeName() const override { return "ZIPDecode"; }
    void AttachFilter(std::unique_ptr<Filter> output) override;
    std::unique_ptr<Filter> ReleaseAttachedFilter() override;
    Filter* GetAttachedFilter() const override { return m_output.GetAttachedFilter(); }

protected:
    size_t Process() override;

private:
    class Cipher;

    FilterWriter& DataWriter() { return mp_cipher ? m_to_cipher : m_output; }
    bool IsDeflating() const { return m_entries.back().method == zip::e_deflated; }
    void FinishEntryData();

    FilterWriter m_output;
    std::vector<FileEntry> m_entries;
    bool m_is_entry_open = false;
    std::optional<Deflater> m_deflater;
    std::unique_ptr<Cipher> mp_cipher;
    FilterWriter m_to_cipher;
    uint64_t m_high_water_mark = 0;

    zip::CompressionMethod m_method = zip::e_deflated;
    int m_level = GetDefaultFlateLevel();
    std::string m_password;
    std::string m_comment;
};

}  // namespace vnx::Filters::zipencode
