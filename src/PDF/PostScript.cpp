#include "PDF/PostScript.h"

#include <filesystem>

#include "Common/Exception.h"
#include "Platform/Program.h"

namespace vnx::PDF {

std::unique_ptr<PDFDoc> ConvertPostScript(const SDF::PrivateFolder& folder, const std::string& name) {
    const std::string made = name + ".pdf";
    VNX_CHECK(std::filesystem::exists(folder / name), "Nothing was drawn into the file");
    const Platform::ProgramResult result = Platform::RunProgram({
        .command = {"gs", "-q", "-dBATCH", "-dNOPAUSE", "-dSAFER", "-sDEVICE=pdfwrite", "-dAutoRotatePages=/None",
                    "-sOutputFile=" + made, name},
        .folder = folder / "",
    });
    // After an error it leaves half a document.
    VNX_CHECK(result.status,
              "The host has collected the exit status of Ghostscript: nobody knows whether all is drawn");
    VNX_CHECK(result.status == 0 && !result.was_stopped && std::filesystem::exists(folder / made),
              "Ghostscript can't read the drawing: " + result.errors + result.output);
    auto doc = std::make_unique<PDFDoc>(UString::FromUtf8(folder / made));
    VNX_CHECK(doc->GetPageCount() > 0, "The drawing has no page");
    return doc;
}

}  // namespace vnx::PDF
