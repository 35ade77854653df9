#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <shared_mutex>
#include <span>
#include <string>

#include "Common/Export.h"

namespace vnx::PDF::Download {

class Downloader;

/// Through this the answers to requests reach their download, which may have ended by then.
class VNX_API DownloadConnection {
public:
    explicit DownloadConnection(Downloader* downloader) : mp_downloader(downloader) {}

    /// All the bytes of a range that was asked for.
    void Deliver(uint64_t offset, std::span<const uint8_t> bytes);
    /// A range won't come. The download ends, until `Downloader::Resume`.
    void Fail(const std::string& message);

private:
    friend class Downloader;

    std::shared_mutex m_mutex;  ///< Held by who delivers, so that the download doesn't end meanwhile.
    Downloader* mp_downloader;
};

/// Begins to fetch a range and returns at once: the download is locked. Each call is answered once, from another
/// thread.
using DownloadRequestProc =
    std::function<void(const std::shared_ptr<DownloadConnection>& connection, uint64_t offset, uint64_t length)>;

}  // namespace vnx::PDF::Download
