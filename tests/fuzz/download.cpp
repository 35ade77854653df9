// Serves any bytes as a document on the web, which a viewer opens while it arrives. Linearized files make good seeds.

#include <semaphore>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Common/WorkerThread.h"
#include "PDF/Corvix.h"
#include "PDF/Download/LinearDownloader.h"
#include "PDF/PDFDoc.h"
#include "TokenMutator.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx;
    using namespace PDF::Download;
    if (size == 0)
        return 0;
    Corvix::Initialize();
    Common::Limits::max_stream_bytes = 32 << 20;

    // Declared before the server so that it outlives the server's thread, on which reports may
    // still arrive.
    std::binary_semaphore has_ended(0);
    const auto viewer = std::make_shared<ViewerLink>();
    viewer->SetReportProc(
        [](DownloadedType type, SDF::SDFDoc*, int, int, const char*, void* ended) {
            // Success and failure both wake the waiting thread; reports of single pages don't.
            if (type == e_finished || type == e_failed)
                static_cast<std::binary_semaphore*>(ended)->release();
        },
        &has_ended);
    Common::WorkerThread server;
    const auto serve = [&](const std::shared_ptr<DownloadConnection>& connection, uint64_t offset, uint64_t length) {
        // Answers from another thread, not from within the request. The copy of the shared pointer
        // keeps the connection alive until its turn comes.
        server.Post([=] { connection->Deliver(offset, {data + offset, length}); });
    };
    try {
        const auto download = std::make_shared<LinearDownloader>(viewer, size, serve);
        if (const std::unique_ptr<PDF::PDFDoc> doc = download->OpenDoc("")) {
            viewer->SetDoc(&doc->GetSDFDoc());
            download->StartReporting();
            // Waits without a time limit, so a download that reports neither end shows up as a
            // hang.
            has_ended.acquire();
            viewer->Close();
            doc->GetPageCount();
        }
    } catch (const Common::Exception&) {
    }
    // Also reached when opening threw or gave no document, where the link hasn't been closed yet.
    viewer->Close();
    return 0;
}
