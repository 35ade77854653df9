#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "Common/UString.h"
#include "PDF/Download/ReportThread.h"
#include "Platform/HTTPClient.h"

namespace vnx::PDF {
class PDFDoc;
}

namespace vnx::PDF::Download {

class LinearDownloader;

/// Opens one document from the web: page by page if the server sends parts of files, else once all of it is here.
class WebOpener {
public:
    struct Address {
        std::string url;  ///< UTF-8. Without "://", it gets "http://" in front.
        std::optional<std::string> password;
        UString cache_path;             ///< See `Downloader`.
        Platform::HTTPHeaders headers;  ///< For each request.
    };

    explicit WebOpener(std::shared_ptr<ViewerLink> viewer);
    ~WebOpener();

    /// Reports `e_opened`, or why the password is no good, before it returns. Throws whatever else goes wrong.
    void Open(const Address& address);
    /// The same on a thread of its own, which reports all that goes wrong.
    void OpenLater(Address address);
    /// As `Open`, for a document that arrives in another way. Returns whether it was opened.
    bool Open(std::shared_ptr<LinearDownloader> download, const std::optional<std::string>& password);

    /// From any thread. Waits for the opening, which ends at once, but not for the host.
    void Cancel();
    /// The document that was opened; null once it has been taken.
    std::unique_ptr<PDFDoc> TakeDoc();

private:
    using Report = ReportThread::Report;

    std::unique_ptr<PDFDoc> Load(const Address& address);
    std::unique_ptr<PDFDoc> LoadInParts(std::shared_ptr<LinearDownloader> download,
                                        const std::optional<std::string>& password);
    bool IsCancelled();
    Report Accept(std::unique_ptr<PDFDoc> doc, bool has_password);

    const std::shared_ptr<ViewerLink> mp_viewer;
    Platform::HTTPClient m_client;
    std::mutex m_mutex;
    bool m_is_cancelled = false;
    std::shared_ptr<LinearDownloader> mp_download;  ///< While its document is being opened.
    std::unique_ptr<PDFDoc> mp_doc;
    ReportThread m_thread;
};

}  // namespace vnx::PDF::Download
