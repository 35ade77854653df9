#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "Common/UString.h"
#include "Filters/RandomAccessFilter.h"
#include "PDF/Download/DownloadConnection.h"

namespace vnx::Platform {
class File;
}

namespace vnx::PDF::Download {

/// A part of the file; of length 0 if there is none.
struct FileRange {
    uint64_t offset = 0, length = 0;
};

/// A file of which blocks arrive in any order. Who reads one that is missing asks for it and waits. Any number of
/// threads may read.
class Downloader : public std::enable_shared_from_this<Downloader> {
public:
    static constexpr uint64_t e_block_size = 102400;
    static constexpr size_t e_max_requests = 5;

    /// `length` is at least 1. A file at `cache_path` is kept, and the next download with that path and length begins
    /// with the blocks that it holds: name it by the document's address and date. An empty path stands for a temporary
    /// file, and so does one where another user has a file.
    Downloader(uint64_t length, DownloadRequestProc request, const UString& cache_path = {});
    virtual ~Downloader();

    uint64_t GetLength() const { return m_length; }
    /// Whether all of the file is here.
    bool IsComplete() const;
    bool HasRange(const FileRange& range) const;

    /// Asks for what is missing between two bytes, both included.
    void RequestRange(uint64_t first, uint64_t last);
    /// Asks for what is missing of the ranges. True if nothing is.
    bool RequestRanges(std::span<const FileRange> ranges);
    /// Takes back the requests that haven't left yet.
    void ClearQueue();

    /// Throws Common::IOException once the byte can't come any more.
    void WaitForData(uint64_t position);
    /// Waits for the first byte only, and returns what is here from there on. 0 at the end of the file.
    size_t ReadAt(uint64_t offset, std::span<uint8_t> buffer);

    /// No more requests; who waits for a missing byte is told why.
    void Stop(const std::string& reason);
    bool IsStopped() const;
    /// Unlike after a failure, there is no going on.
    bool HasEnded() const;
    /// Goes on after a failure. False if there was none.
    bool Resume();
    /// Stops, and keeps what has arrived for the next download. What is here can still be read.
    virtual void Close();

protected:
    bool IsIdle() const;
    /// Asks for the next blocks in the order of the file, until as many requests are under way.
    void RequestNextBlocks(size_t most_requests = e_max_requests);

    // On the thread that delivers, without a lock.

    virtual void OnDataReceived() {}
    virtual void OnFailed(const std::string& /*message*/) {}

private:
    friend class DownloadConnection;

    enum BlockState : uint8_t { e_absent, e_queued, e_requested, e_present };

    // With the lock held.

    bool HasBytes(uint64_t offset, uint64_t length) const;
    void RequestBlocks(uint64_t first_byte, uint64_t last_byte);
    void RequestBlock(size_t index);
    void Send(size_t index);
    uint64_t GetBlockLength(size_t index) const;

    void OpenCacheFile(const std::string& path);
    void OpenTempFile();
    void ReadPresence();
    void WritePresence();
    void Store(uint64_t offset, std::span<const uint8_t> bytes);
    /// False if the download had ended anyway.
    bool Fail(const std::string& reason);

    const uint64_t m_length;
    DownloadRequestProc m_request;
    const std::shared_ptr<DownloadConnection> mp_connection;

    std::shared_ptr<Platform::File> mp_file;  ///< Null where nothing may be written to disk.
    std::unique_ptr<uint8_t[]> mp_memory;
    bool m_keeps_file = false;

    mutable std::mutex m_mutex;
    std::condition_variable m_data_arrived;
    std::vector<BlockState> m_blocks;
    size_t m_first_missing = 0;  ///< No block before it is.
    std::deque<size_t> m_queue;
    size_t m_in_flight = 0;  ///< So many blocks are `e_requested`.
    bool m_is_stopped = false;
    bool m_may_resume = false;
    bool m_is_closed = false;
    std::string m_stop_reason;
};

/// Reads a file that is still arriving.
class DownloadIterator : public Filters::RandomAccessFilter {
public:
    explicit DownloadIterator(std::shared_ptr<Downloader> downloader) : mp_downloader(std::move(downloader)) {}

    const char* GetName() const override { return "DownloadIterator"; }
    std::unique_ptr<Filter> CreateInputIterator() const override;
    std::span<const uint8_t> PeekRest(size_t limit) override;

protected:
    size_t ReadAt(int64_t offset, std::span<uint8_t> buffer) override { return mp_downloader->ReadAt(offset, buffer); }
    int64_t GetTotalSize() const override { return static_cast<int64_t>(mp_downloader->GetLength()); }

private:
    const std::shared_ptr<Downloader> mp_downloader;
};

}  // namespace vnx::PDF::Download
