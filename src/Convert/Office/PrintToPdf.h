#pragma once

#include "Common/UString.h"
#include "Convert/InputFile.h"

namespace vnx::PDF::convert_detail {

/// Appends the pages of a file that only another application can read. Throws when there is none.
void PrintToPdf(PDFDoc& doc, const UString& filename, FileType type);

}  // namespace vnx::PDF::convert_detail
