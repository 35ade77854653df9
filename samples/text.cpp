// Prints the text of a document in reading order, as UTF-8, with a form feed between pages.

#include <cstdio>

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "PDF/TextExtractor.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 1, "text [--pages A-B] [--password P] [--from-right] FILE.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile()));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    PDF::TextExtractor extractor;
    extractor.SetAsDisplayed(true);
    extractor.SetRightToLeft(arguments.Has("--from-right"));  // for Hebrew and Arabic
    const auto [first, last] = arguments.GetPages(doc.GetPageCount());
    for (int number = first; number <= last; ++number) {
        extractor.Begin(doc.GetPage(number));
        std::string text = number > first ? "\f" : "";
        text += extractor.GetAsText().ConvertToUtf8();
        std::fwrite(text.data(), 1, text.size(), stdout);
    }
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
