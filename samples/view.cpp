// Shows a page as a viewer does, and writes the complete view as a picture. A document from the web is shown as soon as
// that page is there.

#include <cmath>
#include <condition_variable>
#include <cstdio>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "CommandLine.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/Corvix.h"
#include "PDF/Image/Image.h"
#include "PDF/PDFDoc.h"
#include "PDF/PDFView.h"

using namespace vnx;

/// As a window's message loop does, it brings what comes on other threads to the one that uses the view.
class Messages {
public:
    void Post(std::function<void()> message) {
        const std::lock_guard lock(m_mutex);
        m_waiting.push_back(std::move(message));
        m_changed.notify_one();
    }
    void HandleNext() {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [this] { return !m_waiting.empty(); });
        const std::function<void()> message = std::move(m_waiting.front());
        m_waiting.pop_front();
        lock.unlock();
        message();
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<std::function<void()>> m_waiting;
};

struct Window {
    Messages messages;
    PDF::PDFView view;  // ends first
};

void TakeReport(PDF::PDFView::DownloadedType type, SDF::SDFDoc* doc, int page_num, int obj_num, const char* message,
                void* data) {
    constexpr const char* names[] = {"page", "thumbnail", "destinations", "outline", "finished", "failed", "opened"};
    std::printf(page_num > 0 ? "%s %d\n" : "%s\n", names[type], page_num);
    Window& window = *static_cast<Window*>(data);
    window.messages.Post([=, &window, error = std::string(message ? message : "")] {
        if (type == PDF::Download::e_failed)
            throw std::runtime_error(error);
        window.view.TakeDownloadReport(type, doc, page_num, obj_num);
    });
}

void ShowPage(PDF::PDFView& view, int page_num, double zoom) {
    if (!view.SetCurrentPage(page_num))
        throw std::runtime_error("the document has no page " + std::to_string(page_num));
    view.SetPageViewMode(PDF::PDFView::e_zoom);
    view.SetZoom(zoom);
    view.OnSize(static_cast<int>(std::ceil(view.GetCanvasWidth())),
                static_cast<int>(std::ceil(view.GetCanvasHeight())));
}

void WritePicture(PDF::PDFView& view, const std::string& path) {
    std::vector<uint8_t> rgb;
    const uint8_t* const bgra = view.GetBuffer();
    const size_t size = size_t{4} * view.GetBufferWidth() * view.GetBufferHeight();
    for (size_t i = 0; i < size; i += 4)
        rgb.insert(rgb.end(), {bgra[i + 2], bgra[i + 1], bgra[i]});
    PDF::PDFDoc scratch;
    PDF::Image::Create(scratch.GetSDFDoc(), rgb, view.GetBufferWidth(), view.GetBufferHeight(), 8,
                       PDF::ColorSpace::CreateDeviceRGB(), PDF::Image::e_none)
        .ExportAsPng(UString::FromUtf8(path));
}

int main(int argc, char** argv) try {
    const CommandLine arguments(
        argc, argv, 1, "view [--page N] [--zoom PERCENT] [--cache FILE] [--password P] [--out VIEW.png] FILE.pdf|URL");
    Corvix::Initialize();
    const int page_num = arguments.GetNumber("--page", 1);
    const double zoom = arguments.GetNumber("--zoom", 100) / 100.0;
    const std::string password = arguments.Get("--password");

    std::unique_ptr<PDF::PDFDoc> doc;  // outlives the view
    Window window;
    PDF::PDFView& view = window.view;
    view.SetErrorReportProc([](const char* message, void*) { std::fprintf(stderr, "%s\n", message); }, nullptr);
    view.SetPartialRenderProc([](void*) {}, nullptr);  // a window would show these pictures
    view.SetRenderFinishProc([](void*, bool) {}, nullptr);
    view.SetPagePresentationMode(PDF::PDFView::e_single_page);
    view.SetHorizontalAlign(-1);
    view.SetVerticalAlign(-1);

    if (arguments.GetFile().find("://") != std::string::npos) {
        view.SetPartDownloadedProc(&TakeReport, &window);
        view.OpenURLAsync(arguments.GetFile(), UString::FromUtf8(arguments.Get("--cache")), false,
                          password.empty() ? nullptr : password.c_str());
        while (!view.GetDoc())
            window.messages.HandleNext();
        ShowPage(view, page_num, zoom);  // an empty one, but now the right one comes first
        while (!view.IsPageDownloaded(page_num))
            window.messages.HandleNext();
    } else {
        doc = std::make_unique<PDF::PDFDoc>(UString::FromUtf8(arguments.GetFile()));
        if (!doc->InitStdSecurityHandler(password.c_str()))
            throw std::runtime_error("wrong password");
        view.SetDoc(doc.get());
    }
    ShowPage(view, page_num, zoom);
    while (!view.IsFinishedRendering())
        std::this_thread::sleep_for(std::chrono::milliseconds(1));

    WritePicture(view, arguments.Get("--out", "view.png"));
    PrintDamage(view.GetDoc()->GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
