#pragma once

#include <initializer_list>

#include "PDF/View/Rights.h"

namespace vnx::PDF {

class DialogView;

/// Whether all of the document has arrived. What stands in for its pages, its form and its properties can't be changed
/// or printed.
bool HasArrived(PDFDoc& doc);
inline constexpr const char* not_arrived_text =
    "Not all of the document has arrived yet. Please try again in a moment.";
/// If something is missing, the user is told.
bool CheckHasArrived(DialogView& view);
/// Whether the view shows a document that allows one of these, and is complete. If not, the user is told.
bool CheckRight(DialogView& view, std::initializer_list<SDF::SecurityHandler::Permission> rights);

}  // namespace vnx::PDF
