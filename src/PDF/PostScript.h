#pragma once

#include <memory>
#include <string>

#include "PDF/PDFDoc.h"
#include "SDF/PrivateFolder.h"

namespace vnx::PDF {

/// The pages of a PostScript file in the folder, by way of Ghostscript. Throws when there are none.
std::unique_ptr<PDFDoc> ConvertPostScript(const SDF::PrivateFolder& folder, const std::string& name);

}  // namespace vnx::PDF
