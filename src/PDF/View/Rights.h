#pragma once

#include "Common/Export.h"
#include "SDF/Security/SecurityHandler.h"

namespace vnx::PDF {

class PDFDoc;

/// Whether the document lets its user do that. Whoever opened it with the owner's password may do everything.
VNX_API bool IsAllowed(const PDFDoc& doc, SDF::SecurityHandler::Permission right);
/// Whoever may comment may do that, too.
VNX_API bool IsFillingAllowed(const PDFDoc& doc);

}  // namespace vnx::PDF
