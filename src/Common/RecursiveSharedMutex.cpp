#include "Common/RecursiveSharedMutex.h"

#include <atomic>
#include <chrono>
#include <utility>

#include "Common/Exception.h"

namespace vnx::Common {
namespace {

/// What one thread holds of one mutex.
struct LockCount {
    uint64_t mutex_id;
    LockCount* next;
    uint32_t reads = 0;
    uint32_t writes = 0;
};

// A bare list has no destructor, so it still works for documents that die after a thread's other variables.
constinit thread_local LockCount* held_locks = nullptr;

/// The link that leads to this thread's record for the mutex; it is null when there is none.
LockCount*& FindCount(uint64_t mutex_id) {
    LockCount** link = &held_locks;
    while (*link && (*link)->mutex_id != mutex_id)
        link = &(*link)->next;
    return *link;
}

void DropCount(LockCount*& link) { delete std::exchange(link, link->next); }

template <class Condition>
bool Wait(std::condition_variable& changed, std::unique_lock<std::mutex>& guard, const int* milliseconds,
          Condition is_ready) {
    if (milliseconds)
        return changed.wait_for(guard, std::chrono::milliseconds(*milliseconds), is_ready);
    changed.wait(guard, is_ready);
    return true;
}

uint64_t NewId() {
    static std::atomic<uint64_t> last_id;
    return ++last_id;
}

}  // namespace

RecursiveSharedMutex::RecursiveSharedMutex() : m_id(NewId()) {}

RecursiveSharedMutex::~RecursiveSharedMutex() {
    if (LockCount*& count = FindCount(m_id))
        DropCount(count);
}

void RecursiveSharedMutex::lock() { AcquireWrite(nullptr); }

bool RecursiveSharedMutex::timed_lock(int milliseconds) { return AcquireWrite(&milliseconds); }

void RecursiveSharedMutex::lock_shared() { AcquireRead(nullptr); }

bool RecursiveSharedMutex::timed_lock_shared(int milliseconds) { return AcquireRead(&milliseconds); }

bool RecursiveSharedMutex::AcquireWrite(const int* milliseconds) {
    LockCount*& count = FindCount(m_id);
    if (count) {
        VNX_CHECK(count->writes > 0,
                  "Calling PDFDoc.Lock() is not allowed when owning a read lock obtained by calling "
                  "PDFDoc.LockRead(). Possible workarounds are to unlock the read lock before calling this function "
                  "using PDFDoc.UnlockRead() or obtain a write lock originally using PDFDoc.Lock().");
        ++count->writes;
        return true;
    }

    std::unique_lock guard(m_mutex);
    ++m_waiting_writers;
    const bool is_free = Wait(m_changed, guard, milliseconds, [this] { return !m_has_writer && m_readers == 0; });
    --m_waiting_writers;
    if (!is_free) {
        m_changed.notify_all();  // readers may have been waiting behind us
        return false;
    }
    count = new LockCount{.mutex_id = m_id, .next = nullptr, .writes = 1};
    m_has_writer = true;
    return true;
}

bool RecursiveSharedMutex::AcquireRead(const int* milliseconds) {
    LockCount*& count = FindCount(m_id);
    if (count) {
        ++count->reads;
        return true;
    }

    std::unique_lock guard(m_mutex);
    if (!Wait(m_changed, guard, milliseconds, [this] { return !m_has_writer && m_waiting_writers == 0; }))
        return false;
    count = new LockCount{.mutex_id = m_id, .next = nullptr, .reads = 1};
    ++m_readers;
    return true;
}

void RecursiveSharedMutex::unlock() {
    LockCount*& count = FindCount(m_id);
    VNX_CHECK(count && count->writes, "This thread does not have an exclusive lock.");
    if (--count->writes > 0)
        return;

    const std::lock_guard guard(m_mutex);
    m_has_writer = false;
    if (count->reads > 0)
        ++m_readers;
    else
        DropCount(count);
    m_changed.notify_all();
}

void RecursiveSharedMutex::unlock_shared() {
    LockCount*& count = FindCount(m_id);
    VNX_CHECK(count && count->reads, "This thread does not have a read lock.");
    if (--count->reads > 0 || count->writes > 0)
        return;

    DropCount(count);
    const std::lock_guard guard(m_mutex);
    if (--m_readers == 0)
        m_changed.notify_all();
}

uint32_t RecursiveSharedMutex::GetWriteCount() const {
    const LockCount* count = FindCount(m_id);
    return count ? count->writes : 0;
}

uint32_t RecursiveSharedMutex::GetReadCount() const {
    const LockCount* count = FindCount(m_id);
    return count ? count->reads : 0;
}

}  // namespace vnx::Common
