#include "ZIP/FileEntry.h"

#include <algorithm>
#include <ctime>

#include "Common/Exception.h"

namespace vnx::Filters::zip {

bool FileEntry::IsDirectory() const {
    VNX_CHECK(!name.empty(), "PackagePart name is empty");
    return name.ends_with('/');
}

void FileEntry::SetCurrentTime() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    VNX_CHECK(localtime_r(&now, &local), "could not convert calendar time to local time");
    time = static_cast<uint16_t>(local.tm_hour << 11 | local.tm_min << 5 | local.tm_sec / 2);
    const int year = std::max(local.tm_year - 80, 0);  // ZIP knows none before 1980, where a clock may begin
    date = static_cast<uint16_t>(year << 9 | (local.tm_mon + 1) << 5 | local.tm_mday);
}

}  // namespace vnx::Filters::zip
