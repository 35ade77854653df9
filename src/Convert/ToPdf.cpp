// Opening files of any type.

#include <filesystem>

#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Convert/Convert.h"
#include "Convert/InputFile.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {

using convert_detail::FileType;

namespace {

[[noreturn]] void ThrowNotBuilt(std::string_view what) {
    VNX_THROW("Conversion of " + std::string(what) + " isn't built yet.");
}

void AppendFile(PDFDoc& doc, const UString& filename) {
    switch (convert_detail::GetFileType(convert_detail::RequireExtension(filename))) {
        case FileType::e_pdf: {
            const auto source = convert_detail::OpenPdf(filename, "PDF");
            doc.InsertPages(doc.GetPageCount() + 1, *source, 1, source->GetPageCount());
            break;
        }
        case FileType::e_image:
            Convert::FromImage(doc, filename);
            break;
        default:
            ThrowNotBuilt("this file type");
    }
}

}  // namespace

void Convert::ToPdf(PDFDoc& in_pdfdoc, const UString& in_filename) {
    SDF::DocImpl& impl = in_pdfdoc.GetSDFDoc().GetImpl();
    if (impl.GetFileName().Empty())
        impl.SetReportedFileName(in_filename);
    try {
        AppendFile(in_pdfdoc, in_filename);
    } catch (const std::exception& error) {
        VNX_THROW(std::string("An error occurred while converting the file.\nDetailed error:\n\t") + error.what());
    }
}

bool Convert::RequiresPrinter(const UString& in_filename) {
    const std::string extension = convert_detail::GetExtension(in_filename);
    switch (convert_detail::GetFileType(extension)) {
        case FileType::e_pdf:
        case FileType::e_metafile:
        case FileType::e_xps:
        case FileType::e_image:
            return false;
        default:
            return !extension.empty();
    }
}

std::unique_ptr<PDFDoc> GetPDFDocFromFilename(const UString& in_filename) {
    std::error_code ignored;
    VNX_CHECK(std::filesystem::exists(Common::ToPath(in_filename), ignored),
              "Error: the input file: " + in_filename.ConvertToAscii() + " does not exist.\n");
    if (convert_detail::GetFileType(convert_detail::GetExtension(in_filename)) == FileType::e_pdf)
        return std::make_unique<PDFDoc>(in_filename);
    auto doc = std::make_unique<PDFDoc>();
    Convert::ToPdf(*doc, in_filename);
    return doc;
}

}  // namespace vnx::PDF
