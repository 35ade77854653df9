// Draws the pages of a document into PNG files.

#include <cstdio>
#include <filesystem>
#include <optional>

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/OCG/Context.h"
#include "PDF/PDFDoc.h"
#include "PDF/PDFDraw.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 1, "render [--dpi N] [--pages A-B] [--password P] [--out DIR] FILE.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile()));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    PDF::PDFDraw draw(arguments.GetNumber("--dpi", 150));
    // What is wrong within a page doesn't stop the drawing; it is told here.
    draw.SetErrorReportProc([](const char* message, void*) { std::fprintf(stderr, "%s\n", message); }, nullptr);

    // Without a context, layers that the document turns off would be drawn too.
    std::optional<PDF::OCG::Context> layers;
    if (doc.HasOC())
        draw.SetOCGContext(&layers.emplace(doc.GetOCGConfig()));

    const std::string folder = arguments.Get("--out", ".");
    std::filesystem::create_directories(folder);

    const CommandLine::PageRange pages = arguments.GetPages(doc.GetPageCount());
    for (int number = pages.first; number <= pages.last; ++number) {
        char name[32];
        std::snprintf(name, sizeof name, "/page-%04d.png", number);
        draw.Export(doc.GetPage(number), UString::FromUtf8(folder + name));
    }
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
