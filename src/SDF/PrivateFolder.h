#pragma once

#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <string_view>

#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Platform/FileSystem.h"
#include "SDF/TempFile.h"

namespace vnx::SDF {

/// A folder that nobody else can read, for as long as this lives. Programs that run beside us write there.
class PrivateFolder {
public:
    PrivateFolder() : m_path(Common::ToPath(m_name.GetTempFilePath())) {
        VNX_CHECK_AS(Common::IOException, Platform::MakePrivateFolder(m_path),
                     "Could not make a temporary folder. " + DescribeTempFailure());
        mp_lock = Platform::LockFolder(m_path);  // or another container that shares the parent would clean it up
    }
    ~PrivateFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }
    PrivateFolder(const PrivateFolder&) = delete;
    PrivateFolder& operator=(const PrivateFolder&) = delete;

    std::string operator/(const std::string& name) const { return m_path + '/' + name; }

    /// The path of a new file with that text.
    std::string Write(const std::string& name, std::string_view text) const {
        const std::string path = *this / name;
        std::ofstream file(path, std::ios::binary);
        VNX_CHECK_AS(Common::IOException, file << text << std::flush, "Unable to write the file " + path);
        return path;
    }

private:
    TempFile m_name;
    const std::string m_path;
    std::shared_ptr<Platform::File> mp_lock;
};

}  // namespace vnx::SDF
