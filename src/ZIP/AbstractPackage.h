#pragma once

#include <memory>
#include <string_view>

#include "Common/Exception.h"
#include "Filters/Filter.h"
#include "ZIP/FileEntry.h"

namespace vnx::Filters {

/// Named streams, such as the parts of an XPS document. The streams must not outlive their package.
class VNX_API AbstractPackage {
public:
    virtual ~AbstractPackage() = default;

    virtual bool HasEntry(std::string_view name) const = 0;
    /// Null when there is no such entry.
    virtual std::unique_ptr<Filter> GetEntryStream(std::string_view name) const = 0;

    virtual const zip::FileEntry* GetFileEntry(std::string_view) const {
        VNX_THROW("GetFileEntry() is only valid for ZipFiles");
    }
    virtual std::unique_ptr<Filter> GetEntryStream(const zip::FileEntry&) const {
        VNX_THROW("GetEntryStream(FileEntry*) is only valid for ZipFiles");
    }
};

}  // namespace vnx::Filters
