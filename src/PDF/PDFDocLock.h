#pragma once

#include "Common/Export.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

class PDFDoc;

/// Holds a document's lock, for reading or for writing, until it ends. It belongs to one thread.
/// A holder that must stay able to stop starts with a time-out of 0, then calls TryLock in a loop.
class VNX_API PDFDocLock {
public:
    /// Told whenever the guard has released its lock.
    class ReleaseTarget {
    public:
        virtual void OnLockReleased() noexcept = 0;

    protected:
        ~ReleaseTarget() = default;
    };

    /// Waits as long as it takes. A null document leaves the guard unlocked, here and below.
    PDFDocLock(PDFDoc* doc, bool write);
    PDFDocLock(PDFDoc* doc, int milliseconds, bool write);
    PDFDocLock(PDFDocLock&& other) noexcept;
    ~PDFDocLock() { Unlock(); }

    bool IsLocked() const { return m_is_locked; }
    /// One more attempt, of at most 30 milliseconds. Returns whether the lock is held.
    bool TryLock();
    void Unlock();

    /// `target` must outlive the guard; null tells nobody.
    void SetReleaseTarget(ReleaseTarget* target) { mp_release_target = target; }

private:
    bool TimedLock(int milliseconds);

    SDF::SDFDoc* mp_doc;
    bool m_is_locked = false;
    bool m_is_write;
    ReleaseTarget* mp_release_target = nullptr;
};

}  // namespace vnx::PDF
