#pragma once

#include "SDF/Security/SecurityHandler.h"

namespace vnx::PDF {

class PDFDoc;

/// Whether the document lets its user do that. Whoever opened it with the owner's password may do everything.
bool IsAllowed(const PDFDoc& doc, SDF::SecurityHandler::Permission right);

}  // namespace vnx::PDF
