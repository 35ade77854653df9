#include "PDF/BitmapCache/CacheFolder.h"

#include <unistd.h>

#include <filesystem>

#include "Common/PathKey.h"
#include "PDF/Corvix.h"
#include "Platform/FileSystem.h"
#include "SDF/SDFDoc.h"
#include "SDF/Security/StdSecurityHandler.h"

namespace vnx::PDF {
namespace {

std::string MakePrivate(const std::string& folder) {
    VNX_CHECK_AS(Common::IOException, Platform::MakePrivateFolder(folder), "Unable to create the folder " + folder);
    return folder;
}

}  // namespace

std::string MakeCacheFolder(std::string_view name) {
    std::string parent = Common::ToPath(Corvix::GetPersistentCachePath());
    std::error_code ignored;  // the last step fails then
    if (parent.empty())
        parent = MakePrivate(Platform::GetTempFolder() + "/Gelvane-user-" + std::to_string(geteuid()));
    else
        std::filesystem::create_directories(parent, ignored);
    return MakePrivate(Platform::AbsolutePath(parent) + '/' + std::string(name));
}

uint64_t GetAvailableSpace(const std::string& folder) {
    std::error_code error;
    const std::filesystem::space_info space = std::filesystem::space(folder, error);
    return error ? 0 : space.available;
}

uint64_t GetSizeOfFile(const std::string& path) {
    return Platform::GetFileStamp(path).value_or(Platform::FileStamp{}).size;
}

bool MayKeepPictures(const SDF::SDFDoc& doc) {
    if (!doc.IsEncrypted() && !doc.GetSecurityHandler())
        return true;
    auto* handler = dynamic_cast<SDF::StdSecurityHandler*>(doc.GetSecurityHandler());
    return handler && !handler->IsModified() && !handler->IsUserPasswordRequired();
}

}  // namespace vnx::PDF
