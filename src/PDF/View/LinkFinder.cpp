#include "PDF/View/LinkFinder.h"

#include "Common/Numeric.h"
#include "PDF/PDFDocLock.h"

namespace vnx::PDF {

void LinkFinder::Resume() {
    m_is_paused = false;
    if (m_is_enabled)
        m_thread.Post([this] {
            while (SearchNextPage()) {
            }
        });
}

void LinkFinder::Add(PDFDoc& doc, int page_num, bool is_on_view) {
    const WaitingPage page{&doc, page_num};
    const std::lock_guard lock(m_pages_mutex);
    std::erase(m_pages, page);
    m_pages.insert(is_on_view ? m_pages.begin() : m_pages.end(), page);
}

void LinkFinder::Cancel() {
    Pause();
    const std::lock_guard reading(m_reading_mutex);
}

void LinkFinder::Forget() {
    Cancel();
    const std::lock_guard lock(m_pages_mutex);
    m_pages.clear();
    m_links.Reset();
}

void LinkFinder::Stop() {
    Pause();
    m_thread.Stop();
}

LinkifyPDF::LinkInfo LinkFinder::GetLinkAt(const Page& page, Point point) const {
    return m_links.GetLinkAt(page.GetSDFObj(), Common::SaturateCast<int>(point.x), Common::SaturateCast<int>(point.y));
}

bool LinkFinder::SearchNextPage() {
    // Locked first: a page that was chosen before `Forget` may be gone after it.
    const std::lock_guard reading(m_reading_mutex);
    std::unique_lock lock(m_pages_mutex);
    if (m_is_paused || m_pages.empty())
        return false;
    const WaitingPage page = m_pages.front();
    lock.unlock();

    PDFDocLock doc_lock(page.doc, 0, false);
    while (!m_is_paused && !doc_lock.IsLocked())
        doc_lock.TryLock();
    if (m_is_paused)
        return false;
    Common::RunContained([&] { m_links.LinkifyPage(page.doc, page.page_num); });
    if (m_is_paused)
        return false;
    lock.lock();
    std::erase(m_pages, page);
    return true;
}

}  // namespace vnx::PDF
