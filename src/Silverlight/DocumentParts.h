#pragma once

#include <string>

#include "PDF/PDFDoc.h"
#include "PDF2XPS/PackageWriter.h"
#include "Silverlight/SilverOptions.h"

/// The parts of a package that belong to no page. Viewers read them while the package arrives, so their names, their
/// texts and their order are fixed.
namespace vnx::silverlight {

inline constexpr const char* e_thumbnail_type =
    "http://schemas.openxmlformats.org/package/2006/relationships/metadata/thumbnail";

/// The start of a part with relationships.
std::string BeginRelationships();

/// The list of pages, bookmarks and properties: before all pages.
void WriteOpeningParts(PDF::PDFDoc& doc, const SilverOptions& options, const xps::WriteContext& context,
                       pdf2xps::PackageWriter& package);
/// After all else.
void WriteClosingParts(PDF::PDFDoc& doc, pdf2xps::PackageWriter& package);

}  // namespace vnx::silverlight
