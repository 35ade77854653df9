#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Common/UString.h"
#include "PDF/PDFDoc.h"

namespace vnx::PDF::convert_detail {

/// Who makes pages of a file.
enum class FileType {
    e_unknown,
    e_pdf,
    e_metafile,
    e_xps,
    e_image,
    e_web_page,
    e_plain_text,
    e_office,
    e_other_application  ///< an Office application can open it, though it isn't one of their own types
};

/// With its dot; empty when the name has none.
std::string GetExtension(const UString& filename);
/// Letter case doesn't matter.
FileType GetFileType(std::string_view extension);

/// Throws unless the file is there and its name has an extension, which it returns.
std::string RequireExtension(const UString& filename);

/// Throws when it takes a password. `target` names the format that the file is to become.
std::unique_ptr<PDFDoc> OpenPdf(const UString& filename, std::string_view target);

}  // namespace vnx::PDF::convert_detail
