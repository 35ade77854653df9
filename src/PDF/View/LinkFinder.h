#pragma once

#include <deque>

#include "Common/WorkerThread.h"
#include "PDF/Text/LinkifyPDF.h"

namespace vnx::PDF {

/// Looks for web addresses on the pages that a view has drawn. It works on a thread of its own while nothing is drawn.
class LinkFinder {
public:
    LinkFinder() { m_links.SetCancelFlag(&m_is_paused); }

    /// It counts from the next page on that is drawn.
    void SetEnabled(bool enabled) { m_is_enabled = enabled; }
    bool IsEnabled() const { return m_is_enabled; }

    /// The thread leaves the page at hand, and comes back to it later.
    void Pause() { m_is_paused = true; }
    void Resume();
    /// A page of the document, for the next `Resume`. One on view comes before all others.
    void Add(PDFDoc& doc, int page_num, bool is_on_view);
    /// Pauses, and waits until the document isn't read any more.
    void Cancel();
    /// The same, for good.
    void Forget();
    void Stop();

    LinkifyPDF::LinkInfo GetLinkAt(const Page& page, Point point) const;

private:
    struct WaitingPage {
        PDFDoc* doc;
        int page_num;
        bool operator==(const WaitingPage&) const = default;
    };

    /// False if there is none, or it was interrupted.
    bool SearchNextPage();

    LinkifyPDF m_links;
    std::atomic<bool> m_is_enabled = false;
    Common::CancelFlag m_is_paused = true;
    std::mutex m_reading_mutex;  ///< Held as long as a document is read.
    std::mutex m_pages_mutex;
    std::deque<WaitingPage> m_pages;
    Common::WorkerThread m_thread;
};

}  // namespace vnx::PDF
