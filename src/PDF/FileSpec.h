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

    static FileSpec Create(SDF::SDFDoc& doc, const UString& path, bool embed = true);
    static FileSpec CreateURL(SDF::SDFDoc& doc, std::string_view url);

    bool IsValid() const;
    SDF::Obj* GetSDFObj() const { return mp_obj; }
    UString GetFilePath() const;
    void SetDesc(const UString& desc);

    /// The embedded data, else that of the regular file at GetFilePath(); null when that can't be read.
    /// With `raw`, embedded data comes as it stands in the document: encoded, and perhaps encrypted.
    std::unique_ptr<Filters::Filter> GetFileData(bool raw = false) const;

    /// Writes the data to `save_as`; on failure a file of that name stays as it was.
    /// Without `save_as` it goes to the working directory, under the last component of GetFilePath().
    bool Export(const UString& save_as = {}) const;

private:
    SDF::Obj* mp_obj;
};

}  // namespace vnx::PDF
