#pragma once

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>

#include "Common/Export.h"
#include "Common/UString.h"

namespace vnx::Filters {
class Filter;
}

namespace vnx::Platform {
class File;
}

namespace vnx::SDF {

/// A file in the temporary folder that only this user can read. It is made on first use and removed with its owner.
class VNX_API TempFile {
public:
    TempFile();
    ~TempFile();

    /// The first call makes the name; later ones ignore `extension`.
    const UString& GetTempFilePath(const char* extension = nullptr);
    /// Creates the file, so that who opens it by its path finds it private.
    void OpenTempFile();
    /// Null until it is opened.
    const std::shared_ptr<Platform::File>& GetFile() const { return mp_file; }
    /// Reads what was flushed so far.
    std::unique_ptr<Filters::Filter> GetInputFilter();
    /// Appends to what was flushed so far.
    std::unique_ptr<Filters::Filter> GetOutputFilter();

    /// Replaces `target` once the copy is complete. False: see `GetErrorText`.
    bool CopyTo(const UString& target);
    const UString& GetErrorText() const { return m_error_text; }
    /// Removes the file; false if that fails.
    bool Close();

private:
    std::shared_ptr<Platform::File> mp_file;
    std::string m_system_path;  ///< the same as `m_path`: to remove the file must take no memory
    UString m_path;
    UString m_error_text;
};

/// Why nothing can be made in the temporary folder, after a call there that has just failed.
std::string DescribeTempFailure();

/// Removes the entries "PREFIX-PID-TIME-..." that ended processes of this user left in the temporary folder.
void RemoveStaleTempFiles(std::initializer_list<std::string_view> prefixes);

}  // namespace vnx::SDF
