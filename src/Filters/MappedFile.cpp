#include "Filters/MappedFile.h"

#include <algorithm>
#include <atomic>

#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Platform/File.h"
#include "Platform/FileSystem.h"
#include "Platform/Process.h"

namespace vnx::Filters {
namespace {

std::shared_ptr<Platform::File> OpenToRead(const std::string& path) {
    const auto file = Platform::File::Open(path, Platform::File::e_read);
    const std::string reason = file ? "" : Platform::FormatSystemError();
    VNX_CHECK_AS(Common::IOException, file,
                 path + (Platform::Exists(path) && !Platform::IsFolder(path)
                             ? ": Unknown Exception while trying to open file. " + reason
                             : ": File does not exist."));
    return file;
}

}  // namespace

struct MappedFile::Shared {
    Shared(std::shared_ptr<Platform::File> open_file, const UString& filename)
        : file(std::move(open_file)), path(filename), size(file->GetSize()) {}

    const std::shared_ptr<Platform::File> file;
    const UString path;
    const int64_t size;
    std::atomic<bool> is_open = true;
};

MappedFile::MappedFile(const UString& filename) : MappedFile(OpenToRead(Common::ToPath(filename)), filename) {}

MappedFile::MappedFile(std::shared_ptr<Platform::File> file, const UString& filename)
    : mp_shared(std::make_shared<Shared>(std::move(file), filename)), m_is_primary(true) {}

MappedFile::MappedFile(std::shared_ptr<Shared> shared) : mp_shared(std::move(shared)) {}

MappedFile::~MappedFile() {
    if (m_is_primary)
        mp_shared->is_open = false;
}

const std::shared_ptr<Platform::File>& MappedFile::GetFile() const { return mp_shared->file; }

const UString& MappedFile::GetFilePath() const { return mp_shared->path; }

int64_t MappedFile::GetTotalSize() const { return mp_shared->size; }

std::unique_ptr<Filter> MappedFile::CreateInputIterator() const {
    return std::unique_ptr<Filter>(new MappedFile(mp_shared));
}

size_t MappedFile::ReadAt(int64_t offset, std::span<uint8_t> buffer) {
    if (!mp_shared->is_open)
        return 0;
    const std::span<uint8_t> wanted = buffer.first(std::min<size_t>(buffer.size(), mp_shared->size - offset));
    VNX_CHECK_AS(Common::IOException, mp_shared->file->ReadAt(offset, wanted) == wanted.size(),
                 "The file was changed by another program.");
    return wanted.size();
}

}  // namespace vnx::Filters
