#pragma once

#include "Common/Export.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

/// Whether the document says that it is one for print shops, of any version of PDF/X.
VNX_API bool IsPdfX(const SDF::SDFDoc& doc);

}  // namespace vnx::PDF
