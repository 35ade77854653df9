#pragma once

#include <map>

#include "ZIP/AbstractPackage.h"

namespace vnx::Filters::zip {

/// Reads a ZIP or Zip64 archive. Names are found whatever their case, with or without a leading "/";
/// folders are no entries.
class VNX_API ZipFile : public AbstractPackage {
public:
    explicit ZipFile(const UString& path);
    /// The input must be able to seek and to make iterators.
    explicit ZipFile(std::unique_ptr<Filter> input);

    /// In the order of the directory, with their names in lower case.
    const std::vector<FileEntry>& GetEntries() const { return m_entries; }

    bool HasEntry(std::string_view name) const override { return GetFileEntry(name) != nullptr; }
    const FileEntry* GetFileEntry(std::string_view name) const override;
    std::unique_ptr<Filter> GetEntryStream(std::string_view name) const override;
    std::unique_ptr<Filter> GetEntryStream(const FileEntry& entry) const override;

private:
    std::unique_ptr<Filter> mp_input;
    std::vector<FileEntry> m_entries;
    std::map<std::string, size_t> m_index_by_name;
};

}  // namespace vnx::Filters::zip
