#pragma once

#include <future>
#include <list>
#include <map>
#include <memory>
#include <mutex>

#include "Common/RecursiveSharedMutex.h"
#include "PDF/DispCache/Disp.h"

namespace vnx::Platform {
class File;
}

namespace vnx::PDF {

/// The display lists of one document's pages, in memory or in a private temporary folder. Above its limit, the pages
/// farthest from the current one make room. Any thread may use it; `HybridReader` reads from it.
class DispCache : public std::enable_shared_from_this<DispCache> {
public:
    /// What documents start with. Changes apply to those made afterwards.
    static inline std::atomic<uint64_t> default_limit = 512 << 20;
    static inline std::atomic<bool> is_on_disk_by_default = true;

    DispCache(uint64_t limit, bool on_disk) : m_limit(limit), m_is_on_disk(on_disk) {}
    ~DispCache();

    /// Gives a new document its cache.
    static void Attach(SDF::DocImpl& doc);
    static std::shared_ptr<DispCache> Get(SDF::SDFDoc& doc);
    /// For a viewer: from now on `ElementReaderImpl::CreateForDoc` reads through a new cache. A limit of 0 ends that.
    /// Nobody may be reading meanwhile.
    static void Enable(SDF::SDFDoc& doc, uint64_t limit, bool on_disk);
    static bool IsEnabled(SDF::SDFDoc& doc);

    /// The page's entry; a new one if the page has changed since.
    std::shared_ptr<Disp> GetEntry(const Page& page);
    bool Contains(const Page& page) const;
    /// Has a worker record the view, under the document's read lock. False when all workers are busy.
    bool StartRecording(const std::shared_ptr<Disp>& entry, DispView& view);
    /// A reader leaves the page. Its recording goes on if that is safe and keeps no other from starting.
    void Abandon(const Disp& entry);
    void Remove(const Page& page);
    void Clear();
    /// Of one entry, or with null of all.
    void StopRecordings(const Disp* entry = nullptr);
    /// Stops all recordings, so that the write lock needn't wait for them, and takes that lock.
    std::unique_lock<Common::RecursiveSharedMutex> Invalidate(SDF::SDFDoc& doc);

    void SetCurrentPage(int page_number) { m_current_page = page_number; }
    uint64_t GetLimit() const { return m_limit; }
    uint64_t GetSize() const { return m_size; }

    // For the entries.

    std::unique_ptr<CacheStorage> MakeStorage(const std::string& name);
    /// Evicts what is farther away than that page; throws `CacheException` if that doesn't make room.
    void Reserve(uint64_t size, int page_number);
    void Release(uint64_t size) { m_size -= size; }

private:
    struct Recording {
        std::weak_ptr<Disp> entry;
        std::shared_future<void> done;
    };

    void Evict(int page_number);
    size_t CountRecordings();

    const uint64_t m_limit;
    const bool m_is_on_disk;
    std::atomic<uint64_t> m_size = 0;
    std::atomic<int> m_current_page = -1;
    std::atomic<uint64_t> m_generation = 0;

    mutable std::mutex m_mutex;  ///< Nobody waits for a worker or for the document while holding it.
    std::map<const SDF::Obj*, std::shared_ptr<Disp>> m_entries;
    std::list<Recording> m_recordings;
    std::string m_folder;
    std::shared_ptr<Platform::File> mp_folder_lock;  ///< Keeps the clean-up of other processes away.
};

}  // namespace vnx::PDF
