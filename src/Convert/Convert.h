#pragma once

#include <memory>

#include "Common/Export.h"
#include "Common/UString.h"
#include "PDF/PDFDoc.h"

namespace vnx::PDF {

/// Turns files of almost any type into PDF pages, and documents into other formats. Extensions alone tell the types.
///
/// `options` are dictionaries with upper-case keys (Convert/OutputOptions.h); without one, the defaults hold.
/// An output appears once it is complete, and a document that is converted stays as it was. What had to be left out is
/// noted with the document; a conversion throws when there can be no output, or when writing fails.
class VNX_API Convert {
public:
    Convert() = delete;

    // ---- To PDF. The new pages follow those that the document has.

    /// All failures begin with "An error occurred while converting the file."
    static void ToPdf(PDFDoc& in_pdfdoc, const UString& in_filename);
    /// Whether the name is that of a file which only another application can read. Also true for texts and web pages.
    static bool RequiresPrinter(const UString& in_filename);
    /// One page for an image, 612 points wide or 792 high; all pages of a TIFF file.
    static void FromImage(PDFDoc& in_pdfdoc, const UString& in_filename);

    /// A new document. Unlike `ToPdf` it asks for access to PDF files, and takes neither web pages nor sources.
    static std::unique_ptr<PDFDoc> OpenDoc(const UString& in_filename);

    // ---- From PDF

    /// One file with a page for each page, or for those that "PAGES" lists.
    static void ToTiff(PDFDoc& in_pdfdoc, const UString& output_path, const SDF::Obj* options = nullptr);
    static void ToTiff(const UString& in_filename, const UString& output_path, const SDF::Obj* options = nullptr);
};

/// A PDF file as it is, with its password still to be given; of any other type, a new document of its pages.
VNX_API std::unique_ptr<PDFDoc> GetPDFDocFromFilename(const UString& in_filename);

}  // namespace vnx::PDF
