#pragma once

#include <initializer_list>

#include "PDF/Action.h"

namespace vnx::PDF {
class PDFDoc;
}

// Notes with a document what of its annotations the file made of it lacks.
namespace vnx::PDF::convert_detail {

void NoteLostComments(const PDFDoc& doc);
/// Those that do something else than `kept`.
void NoteLostLinks(const PDFDoc& doc, std::initializer_list<Action::Type> kept);

}  // namespace vnx::PDF::convert_detail
