#include "PDF/PDFDocLock.h"

#include <utility>

#include "PDF/PDFDoc.h"

namespace vnx::PDF {

PDFDocLock::PDFDocLock(PDFDoc* doc, bool write) : mp_doc(doc ? &doc->GetSDFDoc() : nullptr), m_is_write(write) {
    if (!mp_doc)
        return;
    if (write)
        mp_doc->Lock();
    else
        mp_doc->LockRead();
    m_is_locked = true;
}

PDFDocLock::PDFDocLock(PDFDoc* doc, int milliseconds, bool write)
    : mp_doc(doc ? &doc->GetSDFDoc() : nullptr), m_is_write(write) {
    TimedLock(milliseconds);
}

PDFDocLock::PDFDocLock(PDFDocLock&& other) noexcept
    : mp_doc(other.mp_doc),
      m_is_locked(std::exchange(other.m_is_locked, false)),
      m_is_write(other.m_is_write),
      mp_release_target(other.mp_release_target) {}

bool PDFDocLock::TryLock() { return TimedLock(30); }

bool PDFDocLock::TimedLock(int milliseconds) {
    if (mp_doc && !m_is_locked)
        m_is_locked = m_is_write ? mp_doc->TryLock(milliseconds) : mp_doc->TryLockRead(milliseconds);
    return m_is_locked;
}

void PDFDocLock::Unlock() {
    if (!std::exchange(m_is_locked, false))
        return;
    if (m_is_write)
        mp_doc->Unlock();
    else
        mp_doc->UnlockRead();
    if (mp_release_target)
        mp_release_target->OnLockReleased();
}

}  // namespace vnx::PDF
