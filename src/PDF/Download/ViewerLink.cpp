#include "PDF/Download/ViewerLink.h"

#include "Common/ScopeExit.h"

namespace vnx::PDF::Download {
namespace {

/// The reports that the host is taking on this thread, one within the other.
thread_local int t_own_reports = 0;

}  // namespace

void ViewerLink::SetReportProc(DownloadReportProc proc, void* data) {
    const std::lock_guard lock(m_mutex);
    m_proc = proc;
    mp_data = data;
}

void ViewerLink::SetDoc(SDF::SDFDoc* doc, bool is_pending) {
    const std::lock_guard lock(m_mutex);
    mp_doc = is_pending ? nullptr : doc;
    mp_pending_doc = is_pending ? doc : nullptr;
}

void ViewerLink::Close() {
    std::unique_lock lock(m_mutex);
    m_proc = nullptr;
    mp_doc = mp_pending_doc = nullptr;
    m_report_ended.wait(lock, [this] { return m_running_reports <= t_own_reports; });
}

void ViewerLink::Report(DownloadedType type, SDF::SDFDoc* doc, int page_num, int obj_num, const char* message) {
    std::unique_lock lock(m_mutex);
    if (!m_proc || (doc && doc != (mp_doc ? mp_doc : mp_pending_doc)))
        return;
    const DownloadReportProc proc = m_proc;
    void* const data = mp_data;
    ++m_running_reports;
    ++t_own_reports;
    lock.unlock();  // the host may answer by closing the document

    const Common::ScopeExit end_report([this, &lock] {
        lock.lock();
        --m_running_reports;
        --t_own_reports;
        m_report_ended.notify_all();
    });
    proc(type, doc, page_num, obj_num, message, data);
}

bool ViewerLink::IsCurrentDoc(const SDF::SDFDoc* doc) const {
    const std::lock_guard lock(m_mutex);
    return doc && doc == (mp_doc ? mp_doc : mp_pending_doc);
}

}  // namespace vnx::PDF::Download
