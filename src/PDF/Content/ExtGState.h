#pragma once

#include "PDF/Content/GStateImpl.h"
#include "PDF/Content/ResourceCache.h"

namespace vnx::PDF {

/// Applies the entries of an extended graphics state. A value of the wrong type throws, after all others were applied.
/// In a document that is checked for PDF/A, some names are rewritten in the dictionary.
void LoadExtGState(GStateImpl& state, SDF::Obj& dict, ResourceCache& cache);

}  // namespace vnx::PDF
