/*
 * Gives each document a cache of recorded pages, held in an attachment, and decides which entries
 * stay. Readers get a page's entry through `GetEntry` and have it recorded by `StartRecording`;
 * its storage comes from `MakeStorage` and its bytes are counted by `Reserve`, which evicts idle
 * pages when the limit is passed. `m_mutex` guards the entries, the recordings and the folder.
 * Functions that wait for a worker copy or take out what they need under that mutex and wait after
 * releasing it.
 */
#include "PDF/DispCache/DispCache.h"

#include <algorithm>
#include <shared_mutex>

#include "PDF/DispCache/CacheException.h"
#include "PDF/DispCache/DispListBuilder.h"
#include "Platform/FileSystem.h"
#include "Platform/Process.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {
namespace {

constexpr size_t e_max_workers = 4;
constexpr size_t e_max_idle_entries = 500;

// Entries are keyed by the addresses of document objects, and their records hold such addresses
// too, so both functions empty the cache. The pointer is atomic because `Enable` swaps the cache
// while others may be copying it.
struct Attachment : SDF::DocAttachment {
    ~Attachment() override { cache.load()->Clear(); }
    void BeforeReOpen() override { cache.load()->Clear(); }

    std::atomic<std::shared_ptr<DispCache>> cache =
        std::make_shared<DispCache>(DispCache::default_limit, DispCache::is_on_disk_by_default);
    std::atomic<bool> is_enabled = false;
};

// Only tries the lock. A worker that waited here could block for ever against a writer that is
// itself waiting in `StopRecordings` for this worker.
void RecordUnderReadLock(Disp& entry, DispView& view) {
    const std::shared_lock lock(view.GetResources().GetDoc()->GetImpl().GetLock(), std::try_to_lock);
    if (lock)
        return DispListBuilder(entry, view, true).Run(entry.GetStopFlag());
    // Without the lock nothing is recorded, but the view must still be ended, or its readers would
    // go on waiting for a first segment.
    entry.NoteInterruption();
    view.SetAborted();
}

}  // namespace

DispCache::~DispCache() {
    // Workers must have ended and the map must be empty before the folder that holds the entries'
    // files is removed.
    Clear();
    if (mp_folder_lock)
        Platform::Remove(m_folder);
}

void DispCache::Attach(SDF::DocImpl& doc) { doc.GetAttachment<Attachment>(); }

std::shared_ptr<DispCache> DispCache::Get(SDF::SDFDoc& doc) { return doc.GetImpl().GetAttachment<Attachment>().cache; }

void DispCache::Enable(SDF::SDFDoc& doc, uint64_t limit, bool on_disk) {
    Attachment& attachment = doc.GetImpl().GetAttachment<Attachment>();
    // The old cache is cleared after the swap, so whoever calls `Get` from here on gets the new
    // one. With a limit of 0 a cache is put in as well, but `HybridReader` makes no entries in it.
    attachment.cache.exchange(std::make_shared<DispCache>(limit, on_disk))->Clear();
    attachment.is_enabled = limit > 0;
}

bool DispCache::IsEnabled(SDF::SDFDoc& doc) {
    const Attachment* attachment = doc.GetImpl().FindAttachment<Attachment>();
    return attachment && attachment->is_enabled;
}

// Looks up, then checks and builds with the mutex released, then looks again. If two readers find
// the same outdated entry, the first replaces it; the second sees a slot that is neither empty nor
// `old`, drops its own new entry and returns the first one's. Holding `old` keeps its address from
// being reused, so the comparison can't be fooled.
std::shared_ptr<Disp> DispCache::GetEntry(const Page& page) {
    const SDF::Obj* key = SDF::Identity(page.GetSDFObj());
    std::unique_lock lock(m_mutex);
    const auto found = m_entries.find(key);
    const std::shared_ptr<Disp> old = found != m_entries.end() ? found->second : nullptr;
    lock.unlock();
    if (old && old->IsValid())
        return old;

    const auto fresh = std::make_shared<Disp>(*this, page, m_generation++);
    lock.lock();
    std::shared_ptr<Disp>& slot = m_entries[key];
    if (!slot || slot == old)  // else another reader was faster
        slot = fresh;
    return slot;
}

bool DispCache::Contains(const Page& page) const {
    const std::lock_guard lock(m_mutex);
    return m_entries.contains(SDF::Identity(page.GetSDFObj()));
}

bool DispCache::StartRecording(const std::shared_ptr<Disp>& entry, DispView& view) {
    const std::lock_guard lock(m_mutex);
    if (CountRecordings() >= e_max_workers)
        return false;
    try {
        // The view is captured by reference and must live as long as the entry. The exchange moves
        // the worker's hold on the entry into a temporary that ends with the recording. The future
        // may keep the lambda longer, and a hold left in there would make the entry look busy to
        // `Evict`.
        auto work = [held = entry, &view]() mutable { RecordUnderReadLock(*std::exchange(held, nullptr), view); };
        m_recordings.push_back({entry, std::async(std::launch::async, std::move(work))});
        return true;
    } catch (const std::system_error&) {  // no more threads
        return false;
    }
}

void DispCache::Abandon(const Disp& entry) {
    std::unique_lock lock(m_mutex);
    const size_t count = CountRecordings();
    lock.unlock();
    if (count == 0)  // so it is, too, when the document is gone
        return;
    // A host that takes no locks may change the document as soon as its reader has ended.
    const Common::RecursiveSharedMutex& doc_lock = entry.GetDoc().GetImpl().GetLock();
    // The recording goes on only if it is the sole one, a read lock is counted and no write lock
    // is. With two recordings running, this one is stopped whatever the locks say, which frees a
    // worker.
    if (count > 1 || doc_lock.GetReadCount() == 0 || doc_lock.GetWriteCount() > 0)
        StopRecordings(&entry);
}

void DispCache::Remove(const Page& page) {
    std::unique_lock lock(m_mutex);
    const auto node = m_entries.extract(SDF::Identity(page.GetSDFObj()));
    // `StopRecordings` takes the same mutex, which isn't recursive. The extracted node keeps the
    // entry alive until its recording has ended.
    lock.unlock();
    if (node)
        StopRecordings(node.mapped().get());
}

void DispCache::Clear() {
    StopRecordings();
    std::unique_lock lock(m_mutex);
    // The map is emptied by moving it out. The explicit unlock matters: `entries` is declared
    // after `lock`, so it would otherwise be destroyed with the mutex still held.
    const auto entries = std::exchange(m_entries, {});
    lock.unlock();
}

std::unique_lock<Common::RecursiveSharedMutex> DispCache::Invalidate(SDF::SDFDoc& doc) {
    StopRecordings();
    doc.Lock();
    // `doc.Lock()` has taken the lock already; the guard adopts it and only releases it.
    return {doc.GetImpl().GetLock(), std::adopt_lock};
}

std::unique_ptr<CacheStorage> DispCache::MakeStorage(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    // The folder is made on first use. Its name is set even if making or locking it fails, so
    // there is no second try, and all storage then comes from memory.
    if (m_is_on_disk && m_folder.empty()) {
        m_folder =
            Platform::GetTempFolder() + "/Gelvane-" + Platform::GetProcessIdentity().text + '-' + Platform::NewUuid();
        if (Platform::MakePrivateFolder(m_folder))
            mp_folder_lock = Platform::LockFolder(m_folder);
    }
    if (mp_folder_lock)
        return std::make_unique<DiskStorage>(m_folder + '/' + name);
    return std::make_unique<MemStorage>();
}

void DispCache::Reserve(uint64_t size, int page_number) {
    // With a limit of 512 MiB, a single request above 384 MiB is refused before anything is
    // counted or evicted.
    if (size > m_limit - m_limit / 4)
        throw CacheException("This cache file exceeds 75% of total cache limit, not worth it");
    // Counted first, so that `Evict` sees how much has to go. If entries in use or nearer pages
    // keep the total above the limit, the size is taken back.
    m_size += size;
    Evict(page_number);
    if (m_size > m_limit) {
        m_size -= size;
        throw CacheException();
    }
}

void DispCache::Evict(int page_number) {
    const int centre = m_current_page >= 0 ? m_current_page.load() : page_number;
    // In 64 bits, as the difference of two `int` values may not fit in an `int`.
    const auto distance = [centre](int number) { return std::abs(int64_t{number} - centre); };

    std::vector<std::shared_ptr<Disp>> evicted;  // goes after the lock
    const std::lock_guard lock(m_mutex);
    if (m_size <= m_limit && m_entries.size() <= e_max_idle_entries)
        return;

    std::vector<decltype(m_entries)::iterator> idle;
    // A count of 1 means that only the map holds the entry. While the mutex is held, `GetEntry`
    // can't hand it out.
    for (auto entry = m_entries.begin(); entry != m_entries.end(); ++entry)
        if (entry->second.use_count() == 1)
            idle.push_back(entry);
    // Nearest first, and the higher number first among equals. Around page 5, pages 3 and 7 are
    // equally far; 3 comes last and is evicted before 7.
    std::ranges::sort(idle, {}, [&](auto entry) {
        return std::pair(distance(entry->second->GetPageNumber()), -entry->second->GetPageNumber());
    });

    // The nearest stays in any case.
    for (uint64_t size = m_size; idle.size() > 1 && (size > m_limit || idle.size() > e_max_idle_entries);
         idle.pop_back()) {
        const Disp& farthest = *idle.back()->second;
        // A page may push out only what is farther away than itself. With the centre at 10 and a
        // request for page 14, idle page 16 goes, but page 7 stays, and the loop ends because the
        // rest are no farther.
        if (distance(farthest.GetPageNumber()) <= distance(page_number))
            break;
        size -= farthest.GetSize();
        evicted.push_back(std::move(m_entries.extract(idle.back()).mapped()));
    }
}

void DispCache::StopRecordings(const Disp* entry) {
    std::unique_lock lock(m_mutex);
    CountRecordings();
    // A copy, so that the waiting below needs no mutex and other threads may change the list
    // meanwhile.
    const std::list<Recording> recordings = m_recordings;
    lock.unlock();

    for (const Recording& recording : recordings) {
        // Null when the entry is gone although its worker hasn't quite ended. A call for all
        // recordings still waits for that one.
        const std::shared_ptr<Disp> recorded = recording.entry.lock();
        if (entry && recorded.get() != entry)
            continue;
        if (recorded)
            recorded->RequestStop();
        recording.done.wait();
    }
}

/// Forgets those that have ended. The caller holds the mutex.
size_t DispCache::CountRecordings() {
    // A wait of zero only asks. Dropping the last reference to an unfinished `std::async` future
    // would block, so only those that are ready go.
    m_recordings.remove_if([](const Recording& recording) {
        return recording.done.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    return m_recordings.size();
}

}  // namespace vnx::PDF
