#pragma once

namespace vnx::PDF {

class PDFDoc;

/// What programs that print web pages are known to get wrong.
namespace convert_detail {

/// JPEG data that has other components than the document says.
void RepairImages(PDFDoc& doc);

/// A line of text that a page break has cut in two appears on both pages: it gets its place on the first, whole.
void RepairPageBreaks(PDFDoc& doc);

}  // namespace convert_detail
}  // namespace vnx::PDF
