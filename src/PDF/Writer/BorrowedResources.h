#pragma once

#include "SDF/Obj.h"

namespace vnx::PDF {

/// Forms, patterns and Type 3 fonts without resources of their own use those of the content that draws them.
bool BorrowsResources(SDF::Obj& resource);

/// Gives such a one resources of its own, before those that it has used go: copies of what its content names in them.
void EndBorrowing(SDF::Obj& resource, const SDF::Obj& lent_resources);

}  // namespace vnx::PDF
