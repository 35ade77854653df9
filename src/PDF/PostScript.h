#pragma once

#include <memory>
#include <string>

#include "PDF/PDFDoc.h"
#include "SDF/PrivateFolder.h"

namespace vnx::PDF {

/// The pages of a PostScript file in the folder, by way of Ghostscript. Throws when there are none.
/// Pages that name no size, as in EPS, have that of the paper, in points. A drawing that says that it reaches beyond
/// the paper has a page of its own size.
std::unique_ptr<PDFDoc> ConvertPostScript(const SDF::PrivateFolder& folder, const std::string& name,
                                          Point paper = {612, 792});

}  // namespace vnx::PDF
