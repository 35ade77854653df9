#pragma once

#include "PDF/Page.h"
#include "PDF/Pages/FormMerger.h"

// A widget that comes with a copied page has been cut from its field. These make it whole again.

namespace vnx::PDF {

/// Replaces annotation `index` of the page, a copy of `original`, by a widget of the field that `form` finds for it.
/// Where that can't be done, the copy stays, and the answer is false.
bool ReplaceByFieldWidget(const Page& page, size_t index, SDF::Obj* original, FormMerger& form,
                          const CopyValue& copy_value);

/// Gives the copy what its appearance is made from, without involving the form of its document.
VNX_API void CopyFieldEntries(SDF::Obj* copy, SDF::Obj* original, const CopyValue& copy_value);

}  // namespace vnx::PDF
