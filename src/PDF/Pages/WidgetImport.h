#pragma once

#include <functional>

#include "PDF/Page.h"
#include "SDF/Obj.h"

// A widget that comes with a copied page has been cut from its field. These make it whole again.

namespace vnx::PDF {

/// Makes a value of the original's document usable in that of the copy.
using CopyValue = std::function<SDF::ObjPtr(SDF::Obj* value)>;

/// Replaces annotation `index` of the page, a copy of `original`, by a widget of the field of the same name in the
/// page's document. The field is created if need be; where that can't be done, the copy stays.
void ReplaceByFieldWidget(const Page& page, size_t index, SDF::Obj* original, const CopyValue& copy_value);

/// Gives the copy what its appearance is made from, without involving the form of its document.
void CopyFieldEntries(SDF::Obj* copy, SDF::Obj* original, const CopyValue& copy_value);

}  // namespace vnx::PDF
