#pragma once

#include <span>
#include <vector>

#include "SDF/Obj.h"

namespace vnx::PDF {

/// Forms, patterns and Type 3 fonts without resources of their own use those of the content that draws them.
bool BorrowsResources(SDF::Obj& resource);
/// Adds the resource where it is such a one. A graphics state may bring some along: its soft mask's form, and its font.
void AppendBorrowers(SDF::Obj& resource, std::vector<SDF::Obj*>& borrowers);

/// Gives such ones resources of their own, before those that they have used go: copies of what their content names in
/// them. They share these.
void EndBorrowing(std::span<SDF::Obj* const> borrowers, const SDF::Obj& lent_resources);

/// All appearances of an annotation: in each state, and while the mouse is over it or pressed.
std::vector<SDF::Obj*> GetAppearances(const SDF::Obj& annot);
/// `EndBorrowing` for those of a page's annotations. `annots` may be null.
void EndBorrowingOfAppearances(const SDF::Obj* annots, const SDF::Obj& page_resources);

/// Puts others into the page or stream. The document keeps the old ones: elements that were read before refer to colour
/// spaces, patterns and masks in there, and programs go on drawing with these.
SDF::Obj* ReplaceResources(SDF::Obj& holder, const SDF::Obj* resources);

}  // namespace vnx::PDF
