#include <gtest/gtest.h>

#include <condition_variable>
#include <deque>
#include <random>

#include "PDF/PDFDoc.h"
#include "PDF/PDFView.h"
#include "PDF/View/Tiles/PDFViewImplTiled.h"
#include "Support/Bytes.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/WaitUntil.h"
#include "Support/WebServer.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using Download::DownloadedType;

/// Each page has another size, and fills more than two blocks.
std::string MakeLargeFile(const TempFolder& folder) {
    const auto doc = MakeNumberedPages("p", 5);
    for (int page_num = 1; page_num <= 5; ++page_num) {
        SDF::Obj* page = doc->GetPage(page_num).GetSDFObj();
        page->PutRect("MediaBox", 0, 0, 80 + 20 * page_num, 60 + 20 * page_num);
        page->Put("Own", doc->GetSDFDoc().CreateIndirectStream(AsBytes(Noise(250000))));
    }
    return ReadFile(SaveIn(folder, *doc, SDF::SDFDoc::e_linearized));
}

/// A host that answers the reports on its own thread.
class Host {
public:
    explicit Host(bool is_tiled = false)
        : view(is_tiled ? std::make_unique<PDFViewImplTiled>() : std::make_unique<PDFViewImpl>()) {
        view.SetPartialRenderProc([](void*) {}, nullptr);
        view.SetRenderFinishProc([](void*, bool) {}, nullptr);
        view.SetPartDownloadedProc(&Host::Take, this);
        view.OnSize(150, 200);
    }

    /// Answers all reports up to the first of that type.
    void AnswerUntil(DownloadedType type) {
        while (AnswerNext() != type) {
        }
    }
    DownloadedType AnswerNext() {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [this] { return !m_reports.empty(); });
        const Report report = m_reports.front();
        m_reports.pop_front();
        lock.unlock();
        view.TakeDownloadReport(report.type, report.doc, report.page_num, report.obj_num);
        return report.type;
    }

    std::vector<uint8_t> GetPicture() {
        Wait();
        view.RequestRender();  // an engine with tiles may have drawn only a part
        Wait();
        return {view.GetBuffer(), view.GetBuffer() + 4 * view.GetBufferWidth() * view.GetBufferHeight()};
    }

private:
    void Wait() {
        EXPECT_TRUE(WaitUntil([&] { return view.IsFinishedRendering(); }));
    }

    struct Report {
        DownloadedType type;
        SDF::SDFDoc* doc;
        int page_num, obj_num;
    };

    static void Take(DownloadedType type, SDF::SDFDoc* doc, int page_num, int obj_num, const char* message,
                     void* data) {
        EXPECT_NE(type, Download::e_failed) << message;
        Host& host = *static_cast<Host*>(data);
        const std::lock_guard lock(host.m_mutex);
        host.m_reports.push_back({type, doc, page_num, obj_num});
        host.m_changed.notify_all();
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<Report> m_reports;

public:
    PDFView view;  // ends first
};

TEST(ViewDownloads, InTheEndTheViewIsThatOfALocalFile) {
    const TempFolder folder;
    const std::string file = MakeLargeFile(folder);
    WebServer server(file);
    for (const bool is_tiled : {false, true}) {
        Host host(is_tiled);
        host.view.OpenURLAsync(server.GetURL());
        host.AnswerUntil(Download::e_opened);
        EXPECT_EQ(host.view.GetPageCount(), 5);
        host.view.SetCurrentPage(3);
        host.AnswerUntil(Download::e_finished);
        EXPECT_TRUE(host.view.IsPageDownloaded(5));

        PDFDoc doc(AsBytes(file));
        Host local(is_tiled);
        local.view.SetDoc(&doc);
        // Some pages are reported after the end.
        while (host.view.GetCanvasHeight() != local.view.GetCanvasHeight())
            host.AnswerNext();
        local.view.SetCurrentPage(3);
        EXPECT_NEAR(host.view.GetVScrollPos(), local.view.GetVScrollPos(), 1e-6) << is_tiled;
        for (PDFView* view : {&host.view, &local.view})
            view->SetVScrollPos(150);
        EXPECT_TRUE(host.GetPicture() == local.GetPicture()) << is_tiled;
    }
}

TEST(ViewDownloads, HiddenLayersAreHiddenInTheEnd) {
    const TempFolder folder;
    std::vector<std::string> objects = OnePage("/OC /Layer BDC 0 0 100 100 re f EMC", "/Properties <</Layer 5 0 R>>",
                                               {"/Type /OCG /Name (Layer)", Stream("", Noise(500000))}, "/Own 6 0 R");
    objects[0] += " /OCProperties <</OCGs [5 0 R] /D <</OFF [5 0 R]>>>>";
    const auto doc = MakeDoc(objects);
    WebServer server(ReadFile(SaveIn(folder, *doc, SDF::SDFDoc::e_linearized)));
    Host host;
    host.view.OpenURLAsync(server.GetURL());
    host.AnswerUntil(Download::e_finished);
    Host local;
    local.view.SetDoc(doc.get());
    local.view.Update();
    EXPECT_TRUE(host.GetPicture() == local.GetPicture());
}

TEST(ViewDownloads, TheHostCanOwnTheDocument) {
    const TempFolder folder;
    WebServer server(MakeLargeFile(folder));
    std::unique_ptr<PDFDoc> doc;
    {
        Host host;
        host.view.OpenURLAsync(server.GetURL(), {}, true);
        host.AnswerUntil(Download::e_finished);
        doc.reset(host.view.GetDoc());
    }
    EXPECT_EQ(doc->GetPageCount(), 5);
    EXPECT_EQ(CheckedWords(SaveIn(folder, *doc)), "p1 p2 p3 p4 p5");
}

TEST(ViewDownloads, CanBeClosedAtAnyMoment) {
    const TempFolder folder;
    WebServer server(MakeLargeFile(folder));
    std::minstd_rand random(1);
    const auto wait = [&] { std::this_thread::sleep_for(std::chrono::microseconds(random() % 3000)); };
    for (int i = 0; i < 60; ++i) {
        Host host(i % 2 == 1);
        host.view.SetFindTextProc([](bool, std::unique_ptr<PDFView::Selection>, void*) {}, nullptr);
        host.view.OpenURLAsync(server.GetURL());
        wait();
        if (i % 3 == 0)
            continue;
        host.AnswerUntil(Download::e_opened);
        host.view.SetCurrentPage(1 + random() % 5);
        host.view.FindTextAsync(u"p5");
        wait();
        if (i % 3 == 1)
            host.view.CloseDoc();
        else
            host.view.OpenURLAsync(server.GetURL());
        wait();
    }
}

}  // namespace
}  // namespace vnx::PDF
