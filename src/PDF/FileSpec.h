#pragma once

#include <memory>
#include <string_view>

#include "Common/Export.h"
#include "Common/UString.h"

namespace vnx::Filters {
class Filter;
}
namespace vnx::SDF {
class Obj;
class SDFDoc;
}  // namespace vnx::SDF

namespace vnx::PDF {

/// How a document refers to another file: by path, by URL, or by carrying its bytes. A light handle.
class VNX_API FileSpec {
public:
    /// Over a dictionary, or a string that holds a path.
    explicit FileSpec(SDF::Obj* obj = nullptr) : mp_obj(obj) {}
    bool operator==(const FileSpec&) const = default;

    /// An embedded file is called by the last component of its path, so that the document doesn't tell where its maker
    /// keeps it. Without `embed` the document refers to the path as it is.
    static FileSpec Create(SDF::SDFDoc& doc, const UString& path, bool embed = true);
    static FileSpec CreateURL(SDF::SDFDoc& doc, std::string_view url);

    bool IsValid() const;
    SDF::Obj* GetSDFObj() const { return mp_obj; }
    UString GetFilePath() const;
    void SetDesc(const UString& desc);

    /// The embedded data; null when the document carries none. A file that it merely refers to isn't read, since
    /// anybody can write a path into a document: who trusts it opens GetFilePath().
    /// With `raw`, the data comes as it stands in the document: encoded, and perhaps encrypted.
    std::unique_ptr<Filters::Filter> GetFileData(bool raw = false) const;

    /// Writes the embedded data to `save_as`; on failure a file of that name stays as it was.
    /// Without `save_as` it goes to the working directory, under the last component of GetFilePath(), and only if that
    /// is free and doesn't begin with a dot. False when nothing was written.
    bool Export(const UString& save_as = {}) const;

private:
    SDF::Obj* mp_obj;
};

/// The stream with the embedded data. Null where there is none, or no specification.
SDF::Obj* FindEmbeddedStream(const SDF::Obj* spec);

}  // namespace vnx::PDF
