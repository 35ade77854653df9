// Converts a file into another format. The endings of both names say which.

#include "Convert/Convert.h"

#include <cstdio>
#include <filesystem>

#include "CommandLine.h"
#include "Common/Ascii.h"
#include "Convert/Html2Pdf/HTML2PDF.h"
#include "PDF/Corvix.h"
#include "SDF/ObjSet.h"

using namespace vnx;

namespace {

using Write = void (*)(PDF::PDFDoc& doc, const UString& out, const SDF::Obj* options);

void SaveAsPdf(PDF::PDFDoc& doc, const UString& out, const SDF::Obj*) { doc.Save(out); }
void MakeMetafiles(PDF::PDFDoc& doc, const UString& out, const SDF::Obj*) { PDF::Convert::ToEmf(doc, out); }
void MakeSvg(PDF::PDFDoc& doc, const UString& out, const SDF::Obj* options) { PDF::Convert::ToSvg(doc, out, options); }
void MakeWebPages(PDF::PDFDoc& doc, const UString& out, const SDF::Obj* options) {
    PDF::Convert::ToHtml(doc, out, options);
    // Flowing text is named after the document's file. Pages that were taken out of it have none.
    const std::filesystem::path folder = out.ConvertToUtf8();
    if (std::filesystem::exists(folder / ".html"))
        std::filesystem::rename(folder / ".html", folder / "index.html");
}
void MakeBook(PDF::PDFDoc& doc, const UString& out, const SDF::Obj* options) {
    PDF::Convert::ToEpub(doc, out, options);
}

constexpr struct {
    std::string_view ending;
    Write write;
} formats[] = {
    {".pdf",  &SaveAsPdf                  },
    {".tif",  &PDF::Convert::ToTiff       },
    {".emf",  &MakeMetafiles              },
    {".xps",  &PDF::Convert::ToXps        },
    {".oxps", &PDF::Convert::ToXps        },
    {".zbv",  &PDF::Convert::ToSilverlight},
    {".svg",  &MakeSvg                    },
    {".html", &MakeWebPages               },
    {".epub", &MakeBook                   },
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

    PDF::HTML2PDF::SetModulePath(
        UString::FromUtf8(std::filesystem::canonical("/proc/self/exe").parent_path().string()));

    const auto source = Open(arguments.GetFile(0));
    if (!source->InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    PDF::PDFDoc chosen;
    if (arguments.Has("--pages")) {
        const auto [first, last] = arguments.GetPages(source->GetPageCount());
        chosen.InsertPages(1, *source, first, last);
    }

    SDF::ObjSet objects;
    SDF::Obj* options = objects.CreateDict();
    options->PutBool("EXTERNAL_LINKS", true);
    options->PutBool("INTERNAL_LINKS", true);
    options->PutBool("OPENXPS", arguments.GetFile(1).ends_with(".oxps"));
    if (arguments.Has("--dpi"))
        options->PutNumber("DPI", arguments.GetNumber("--dpi", 0));
    if (arguments.Has("--reflow"))
        options->PutBool("REFLOW", true);
    write(arguments.Has("--pages") ? chosen : *source, UString::FromUtf8(arguments.GetFile(1)), options);
    PrintDamage(source->GetSDFDoc());
    PrintDamage(chosen.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
