#pragma once

#include <initializer_list>

#include "SDF/Security/SecurityHandler.h"

namespace vnx::PDF {

class DialogView;
class PDFDoc;

/// Whether the document lets its user do that. Whoever opened it with the owner's password may do everything.
bool IsAllowed(const PDFDoc& doc, SDF::SecurityHandler::Permission right);
/// Whether the view shows a document that allows one of these. If it forbids them, the user is told.
bool CheckRight(DialogView& view, std::initializer_list<SDF::SecurityHandler::Permission> rights);

}  // namespace vnx::PDF
