#pragma once

#include <initializer_list>

#include "PDF/Action.h"

namespace vnx::PDF {
class PDFDoc;
}

namespace vnx::PDF::convert_detail {

/// Notes with the document when the file made of it lacks links: it has those alone that do something of `kept`.
void NoteLostLinks(const PDFDoc& doc, std::initializer_list<Action::Type> kept);

}  // namespace vnx::PDF::convert_detail
