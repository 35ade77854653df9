#pragma once

#include "PDF/Annot.h"

namespace vnx::PDF::Annots {

/// A copy in a scratch document, on which an appearance can be generated while the original stays as it is. It has the
/// small objects that the annotation refers to, but no page, parent or other annotation; of streams only the data.
Annot CreateTempAnnot(SDF::SDFDoc* scratch_doc, const Annot& annot);

}  // namespace vnx::PDF::Annots
