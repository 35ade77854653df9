#pragma once

#include "PDF/PDFDoc.h"

namespace vnx::PDF::OCG {
class Context;
}

namespace vnx::pdf2html {

/// Reflowed pages keep letters and lose small drawings, so there a drawn tick becomes a letter. Links have no frames,
/// and notes no icons, several of which would pass for a chart.
enum class AnnotUse { e_as_shown, e_reflowed };

/// Makes part of a page what it shows of comments and form fields on the screen. Its links stay links. What can't be
/// drawn is noted with the document.
void FlattenShownAnnots(PDF::Page page, const PDF::OCG::Context* layers, AnnotUse use);

}  // namespace vnx::pdf2html
