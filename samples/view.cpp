// Shows a page as a viewer does, and writes the complete view as a picture.

#include <cmath>
#include <cstdio>
#include <future>

#include "CommandLine.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/Corvix.h"
#include "PDF/Image/Image.h"
#include "PDF/PDFDoc.h"
#include "PDF/PDFView.h"

using namespace vnx;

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
    const CommandLine arguments(argc, argv, 1,
                                "view [--page N] [--zoom PERCENT] [--password P] [--out VIEW.png] FILE.pdf");
    Corvix::Initialize();
    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile()));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    std::promise<void> is_drawn;  // outlives the view, which calls from a thread of its own
    PDF::PDFView view;
    view.SetErrorReportProc([](const char* message, void*) { std::fprintf(stderr, "%s\n", message); }, nullptr);
    view.SetPartialRenderProc([](void*) {}, nullptr);  // a window would show the empty page by now
    view.SetRenderFinishProc([](void* data, bool) { static_cast<std::promise<void>*>(data)->set_value(); }, &is_drawn);

    view.SetPagePresentationMode(PDF::PDFView::e_single_page);
    view.SetHorizontalAlign(-1);
    view.SetVerticalAlign(-1);
    view.SetDoc(&doc);
    const int page_num = arguments.GetNumber("--page", 1);
    if (!view.SetCurrentPage(page_num))
        throw std::runtime_error("the document has no page " + std::to_string(page_num));
    view.SetPageViewMode(PDF::PDFView::e_zoom);
    view.SetZoom(arguments.GetNumber("--zoom", 100) / 100.0);
    // Nothing has been drawn so far, since the view had no size.
    view.OnSize(static_cast<int>(std::ceil(view.GetCanvasWidth())),
                static_cast<int>(std::ceil(view.GetCanvasHeight())));
    is_drawn.get_future().wait();

    WritePicture(view, arguments.Get("--out", "view.png"));
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
