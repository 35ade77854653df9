// Converts a file into another format. The endings of both names say which.

#include "Convert/Convert.h"

#include <cstdio>
#include <filesystem>
#include <optional>

#include "CommandLine.h"
#include "Common/Ascii.h"
#include "Convert/Html2Pdf/HTML2PDF.h"
#include "PDF/Corvix.h"

using namespace vnx;

namespace {

/// What the command line asks for.
struct Wishes {
    std::optional<int> dpi;
    bool reflow = false;

    uint32_t GetDpi() const { return static_cast<uint32_t>(dpi.value_or(150)); }
    /// The usual limit wins over the resolution: a newspaper's page would get 72 dots per inch, whatever was asked for.
    uint64_t GetMaxPixels() const { return dpi ? 100'000'000 : PDF::ImageOptions().max_pixels; }
};

using Write = void (*)(PDF::PDFDoc& doc, const UString& out, const Wishes& wishes);

void SaveAsPdf(PDF::PDFDoc& doc, const UString& out, const Wishes&) { doc.Save(out); }
void MakeTiff(PDF::PDFDoc& doc, const UString& out, const Wishes& wishes) {
    PDF::Convert::ToTiff(doc, out, {.dpi = static_cast<double>(wishes.dpi.value_or(92))});
}
void MakeMetafiles(PDF::PDFDoc& doc, const UString& out, const Wishes&) { PDF::Convert::ToEmf(doc, out); }
void MakeXps(PDF::PDFDoc& doc, const UString& out, const Wishes& wishes) {
    PDF::Convert::ToXps(doc, out, {.dpi = wishes.GetDpi()});
}
void MakeOpenXps(PDF::PDFDoc& doc, const UString& out, const Wishes& wishes) {
    PDF::Convert::ToXps(doc, out, {.dpi = wishes.GetDpi(), .open_xps = true});
}
void MakePackage(PDF::PDFDoc& doc, const UString& out, const Wishes& wishes) {
    PDF::Convert::ToSilverlight(doc, out, {.dpi = wishes.GetDpi(), .max_image_pixels = wishes.GetMaxPixels()});
}
void MakeSvg(PDF::PDFDoc& doc, const UString& out, const Wishes& wishes) {
    PDF::Convert::ToSvg(doc, out, {.dpi = wishes.GetDpi(), .max_image_pixels = wishes.GetMaxPixels()});
}
void MakeWebPages(PDF::PDFDoc& doc, const UString& out, const Wishes& wishes) {
    PDF::Convert::ToHtml(doc, out,
                         {.reflow = wishes.reflow,
                          .images = {.max_pixels = wishes.GetMaxPixels()},
                          .dpi = wishes.GetDpi(),
                          .external_links = true,
                          .internal_links = true});
    // Flowing text is named after the document's file. Pages that were taken out of it have none.
    const std::filesystem::path folder = out.ConvertToUtf8();
    if (std::filesystem::exists(folder / ".html"))
        std::filesystem::rename(folder / ".html", folder / "index.html");
}
void MakeBook(PDF::PDFDoc& doc, const UString& out, const Wishes& wishes) {
    PDF::Convert::ToEpub(doc, out,
                         {.images = {.max_pixels = wishes.GetMaxPixels()},
                          .dpi = wishes.GetDpi(),
                          .external_links = true,
                          .internal_links = true});
}

constexpr struct {
    std::string_view ending;
    Write write;
} formats[] = {
    {".pdf",  &SaveAsPdf    },
    {".tif",  &MakeTiff     },
    {".emf",  &MakeMetafiles},
    {".xps",  &MakeXps      },
    {".oxps", &MakeOpenXps  },
    {".zbv",  &MakePackage  },
    {".svg",  &MakeSvg      },
    {".html", &MakeWebPages },
    {".epub", &MakeBook     },
};

Write FindFormat(const std::string& path) {
    for (const auto& [ending, write] : formats)
        if (Ascii::EqualsIgnoringCase(std::filesystem::path(path).extension().string(), ending))
            return write;
    throw std::runtime_error("there is no format for " + path);
}

std::unique_ptr<PDF::PDFDoc> Open(const std::string& source) {
    if (source.find("://") == source.npos)
        return PDF::GetPDFDocFromFilename(UString::FromUtf8(source));
    auto doc = std::make_unique<PDF::PDFDoc>();
    PDF::HTML2PDF pages;
    pages.InsertFromURL(UString::FromUtf8(source));
    if (!pages.Convert(*doc))
        throw std::runtime_error(pages.GetLog());
    return doc;
}

}  // namespace

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 2, "convert [--pages A-B] [--dpi N] [--reflow] [--password P] IN OUT");
    const Write write = FindFormat(arguments.GetFile(1));
    Corvix::Initialize();

    const auto source = Open(arguments.GetFile(0));
    if (!source->InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    PDF::PDFDoc chosen;
    if (arguments.Has("--pages")) {
        const auto [first, last] = arguments.GetPages(source->GetPageCount());
        chosen.InsertPages(1, *source, first, last);
    }

    Wishes wishes{.reflow = arguments.Has("--reflow")};
    if (arguments.Has("--dpi"))
        wishes.dpi = arguments.GetNumber("--dpi", 0);
    if (wishes.reflow && write != &MakeWebPages)
        std::fprintf(stderr, "only web pages can be reflowed; %s keeps its pages\n", arguments.GetFile(1).c_str());
    write(arguments.Has("--pages") ? chosen : *source, UString::FromUtf8(arguments.GetFile(1)), wishes);
    if (write == &SaveAsPdf && source->IsEncrypted() && !chosen.IsEncrypted() && arguments.Has("--pages"))
        std::fprintf(stderr, "%s is protected; %s, which has its pages, isn't\n", arguments.GetFile(0).c_str(),
                     arguments.GetFile(1).c_str());
    PrintDamage(source->GetSDFDoc());
    PrintDamage(chosen.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
