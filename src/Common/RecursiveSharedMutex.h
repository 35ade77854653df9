#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

#include "Common/Export.h"

namespace vnx::Common {

/// A document's read/write lock. A thread may take either lock any number of times, and may read while it writes;
/// it may not ask for the write lock while it holds only read locks. Waiting writers go before new readers.
class VNX_API RecursiveSharedMutex {
public:
    RecursiveSharedMutex();
    ~RecursiveSharedMutex();

    void lock();
    /// False when the time ran out. With 0 or less it tries once.
    bool timed_lock(int milliseconds);
    bool try_lock() { return timed_lock(0); }
    /// With its last write lock gone, a thread keeps its read locks: no writer gets in between.
    void unlock();

    void lock_shared();
    bool timed_lock_shared(int milliseconds);
    bool try_lock_shared() { return timed_lock_shared(0); }
    void unlock_shared();

    /// The locks that the calling thread holds.
    uint32_t GetWriteCount() const;
    uint32_t GetReadCount() const;

private:
    bool AcquireWrite(const int* milliseconds);
    bool AcquireRead(const int* milliseconds);

    const uint64_t m_id;  // never used again, unlike the address
    std::mutex m_mutex;
    std::condition_variable m_changed;
    uint32_t m_readers = 0;
    uint32_t m_waiting_writers = 0;
    bool m_has_writer = false;
};

}  // namespace vnx::Common
