#pragma once

#include <filesystem>
#include <string>

#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Platform/FileSystem.h"
#include "SDF/TempFile.h"

namespace vnx::SDF {

/// A folder that nobody else can read, for as long as this lives. Programs that run beside us write there.
class PrivateFolder {
public:
    PrivateFolder() : m_path(Common::ToPath(m_name.GetTempFilePath())) {
        VNX_CHECK_AS(Common::IOException, Platform::MakePrivateFolder(m_path), "Unable to create the folder " + m_path);
    }
    ~PrivateFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }
    PrivateFolder(const PrivateFolder&) = delete;
    PrivateFolder& operator=(const PrivateFolder&) = delete;

    std::string operator/(const std::string& name) const { return m_path + '/' + name; }

private:
    TempFile m_name;
    const std::string m_path;
};

}  // namespace vnx::SDF
