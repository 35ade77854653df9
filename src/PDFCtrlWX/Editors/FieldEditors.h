#pragma once

#include <optional>

#include "PDF/Annots/Widget.h"

namespace vnx::PDF {

class InPlaceEditor;
class PDFViewWX;

/// An editor over the widget of a text or choice field; null for other fields. Where on the page the user has
/// clicked selects the cell of a field whose characters stand in cells.
InPlaceEditor* MakeFieldEditor(PDFViewWX& view, const Annots::Widget& widget, int page_num, std::optional<Point> click);

}  // namespace vnx::PDF
