#pragma once

#include <set>

#include "SDF/Obj.h"

namespace vnx::PDF::acroforms {

/// By identity, the fonts that a /DA names, a field's or the form's. With these, other programs draw what is typed into
/// fields, and most can do so only with simple fonts that have all their letters.
std::set<SDF::Obj*> FindFieldFonts(const SDF::SDFDoc& doc);

}  // namespace vnx::PDF::acroforms
