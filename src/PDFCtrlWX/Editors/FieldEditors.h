#pragma once

#include "PDF/Annots/Widget.h"

namespace vnx::PDF {

class InPlaceEditor;
class PDFViewWX;

/// An editor over the widget of a text or choice field; null for other fields. `x` is where on the page the user has
/// clicked: it selects the cell of a field whose characters stand in cells.
InPlaceEditor* MakeFieldEditor(PDFViewWX& view, const Annots::Widget& widget, int page_num, double x);

}  // namespace vnx::PDF
