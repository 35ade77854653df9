#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Common/Hook.h"
#include "Common/WorkerThread.h"
#include "PDF/Download/Downloader.h"
#include "PDF/Download/LinearHandler.h"
#include "PDF/Download/PlaceholderPages.h"
#include "PDF/Download/ReportThread.h"
#include "PDF/Page.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {
class PDFDoc;
}

namespace vnx::PDF::Download {

/// Downloads a document so that its pages can be shown one by one: first those on view, then what outline and links
/// need, then the pages around the current one, then the rest. A file that doesn't tell where its pages are comes in
/// order, and shows them at its end.
class LinearDownloader : public Downloader {
public:
    LinearDownloader(std::shared_ptr<ViewerLink> viewer, uint64_t length, DownloadRequestProc request,
                     const UString& cache_path = {});
    ~LinearDownloader() override;

    /// The download of a document; null if it has none.
    static LinearDownloader* Find(const SDF::SDFDoc& doc);

    /// Waits for what the document needs to open, and returns it with empty pages in place of those that are missing.
    /// Null if the password is wrong, or is missing. To be called once; the document then owns the download.
    std::unique_ptr<PDFDoc> OpenDoc(const std::optional<std::string>& password);
    /// The viewer has taken the document over, and wants to hear of it.
    void StartReporting();
    /// Somebody wants all of the document: after a failure, the server may be back.
    void GoOn();

    /// What the viewer is about to draw comes next.
    void RequestPages(std::vector<int> page_nums, bool want_thumbs);
    /// Null while the thumbnail is missing; it is reported when it is here.
    SDF::Obj* GetThumb(int page_num);

    /// Whether something only stands in for what the document will show.
    bool HasPlaceholders() const { return m_is_making_pages || (m_placeholders && m_placeholders->ArePut()); }

    void Close() override;

private:
    using Reports = std::vector<ReportThread::Report>;

    void OnDataReceived() override;
    void OnFailed(const std::string& message) override;
    void Begin(SDF::SDFDoc& doc);
    void BeginMakingPages(SDF::SDFDoc& doc, std::unique_ptr<LinearHandler> handler);
    void Post(void (LinearDownloader::*step)());

    // On the scheduler's thread

    void Schedule();
    void ReportWhatIsHere();
    void FetchNext();
    int FindNextPage();
    void RequestPage(int page_num);
    bool FetchCatalogEntries(const FileRange& range, DownloadedType type, std::vector<const char*> keys);
    void ReportThumb(int page_num);

    // On the report thread

    class DocLock;
    Reports ShowPage(int page_num);
    Reports ShowAll();
    Reports MakeAllPages();

    const std::shared_ptr<ViewerLink> mp_viewer;
    SDF::SDFDoc* mp_doc = nullptr;
    std::unique_ptr<LinearHandler> mp_handler;  ///< Null for a file that comes in order.
    std::optional<PlaceholderPages> m_placeholders;
    std::atomic<bool> m_has_begun = false;
    std::atomic<bool> m_is_making_pages = false;  ///< `mp_handler` does, in place of `m_placeholders`.

    // The scheduler's

    std::vector<bool> m_has_page;  ///< By number.
    std::set<int> m_awaited_pages, m_awaited_thumbs;
    int m_centre = 0, m_distance = 0;  ///< Of the search for the next page: all that is closer is here.
    int m_next_thumb = 1;
    bool m_has_named_dests = false, m_has_outline = false, m_has_ended = false;

    std::set<int> m_shown_pages;  ///< The report thread's.

    Common::WorkerThread m_scheduler;
    ReportThread m_reports;
};

/// Whether nothing stands in for a part of the document. Changes to what does so get lost. A download that has failed
/// is taken up again.
VNX_API bool HasArrived(const SDF::SDFDoc& doc);
/// Throws before that.
void CheckHasArrived(const SDF::SDFDoc& doc);
/// What a download has brought for a page; null if its document has none.
SDF::Obj* FindThumb(Page page);

struct OpenedPackage {
    std::unique_ptr<PDFDoc> doc;  ///< With an empty page for each page of the package.
    std::unique_ptr<LinearHandler> handler;
};

/// Opens a package of XPS pages, as web viewers read them, which is still arriving. What knows such packages fills this
/// in.
inline Common::Hook<OpenedPackage(std::unique_ptr<Filters::Filter> file)> open_package;

}  // namespace vnx::PDF::Download
