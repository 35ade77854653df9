#pragma once

#include "SDF/Obj.h"

/// The /K entry that structure elements and the root of their tree share: one kid, or an array of them.
namespace vnx::PDF::Struct::Kids {

int Count(const SDF::Obj* parent);

/// Null when there is no such kid.
SDF::Obj* At(const SDF::Obj* parent, int index);

/// The kids as an array, which is made when there is none or only a single kid.
SDF::Obj* MakeArray(SDF::Obj* parent);

/// A position that is negative or past the end appends.
void InsertElement(SDF::Obj* parent, SDF::Obj* element, int position);

}  // namespace vnx::PDF::Struct::Kids
