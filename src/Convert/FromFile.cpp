// Conversions that start from a file.

#include <filesystem>

#include "Common/Ascii.h"
#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Convert/Convert.h"
#include "Convert/InputFile.h"
#include "Convert/Office/PrintToPdf.h"
#include "Filters/FilterReader.h"
#include "Filters/StdFile.h"
#include "Filters/WriteFileSafely.h"

namespace vnx::PDF {

using convert_detail::FileType;

namespace {

struct OpenedFile {
    std::unique_ptr<PDFDoc> doc;
    std::string problem;  ///< why the document is missing or empty
};

OpenedFile OpenFile(const UString& filename, std::string_view target) {
    const std::string extension = convert_detail::RequireExtension(filename);
    const FileType type = convert_detail::GetFileType(extension);
    if (type == FileType::e_pdf)
        return {convert_detail::OpenPdf(filename, target), ""};

    auto doc = std::make_unique<PDFDoc>();
    if (type == FileType::e_metafile) {
        Convert::FromEmf(*doc, filename);
    } else if (type == FileType::e_image) {
        Convert::FromImage(*doc, filename);
    } else if (type == FileType::e_xps) {
        Convert::FromXps(*doc, filename);
    } else if (type == FileType::e_office || Ascii::EqualsIgnoringCase(extension, ".txt")) {
        const Convert::ConvertOfficeResult result = Convert::ConvertOfficeDocumentToPdf(*doc, filename);
        VNX_CHECK(result.code != Convert::ConvertOfficeResult::e_OfficeFailed, result.message);
        return {std::move(doc), result.message};
    } else {
        return {nullptr, "Input file is of unknown type"};
    }
    return {std::move(doc), ""};
}

/// For those that make no use of an empty document.
std::unique_ptr<PDFDoc> RequireDoc(const UString& filename, std::string_view target) {
    OpenedFile file = OpenFile(filename, target);
    VNX_CHECK(file.problem.empty(), file.problem);
    return std::move(file.doc);
}

}  // namespace

std::unique_ptr<PDFDoc> Convert::OpenDoc(const UString& in_filename) { return OpenFile(in_filename, "HTML").doc; }

void Convert::ToXps(const UString& in_inputFilename, const UString& in_outputFilename,
                    const XPSOutputOptions& options) {
    const FileType type = convert_detail::GetFileType(convert_detail::RequireExtension(in_inputFilename));
    if (type == FileType::e_xps) {
        Filters::StdFile input(in_inputFilename);
        Filters::FilterReader reader(input);
        return Filters::WriteFileSafely(in_outputFilename,
                                        [&](Filters::FilterWriter& out) { out.WriteFilter(reader); });
    }
    const OpenedFile file = OpenFile(in_inputFilename, "XPS");
    if (file.problem.empty())
        return ToXps(*file.doc, in_outputFilename, options);

    // What has to be printed gets that ending, whatever the caller asked for.
    PDFDoc printed;
    convert_detail::PrintToPdf(printed, in_inputFilename, type);
    std::filesystem::path output = Common::ToPath(in_outputFilename);
    ToXps(printed, UString::FromUtf8(output.replace_extension(".xps").string()), options);
}

void Convert::ToHtml(const UString& in_filename, const UString& output_path, const HTMLOutputOptions& options) {
    ToHtml(*RequireDoc(in_filename, "HTML"), output_path, options);
}

void Convert::ToEpub(const UString& in_filename, const UString& output_path, const HTMLOutputOptions& html_options,
                     const EPUBOutputOptions& epub_options) {
    ToEpub(*RequireDoc(in_filename, "EPUB"), output_path, html_options, epub_options);
}

}  // namespace vnx::PDF
