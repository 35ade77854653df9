#pragma once

#include "PDF/Pages/FormMerger.h"

// Buttons that reset, send or hide fields name them. Once a document has fields of several forms, each must go on
// meaning its own.

namespace vnx::PDF {

/// A field, a widget, or what holds fields. They don't come along where an action refers to them, with the answers of
/// pages that stay behind: it then names them by text.
bool IsFormNode(const SDF::Obj& obj);

/// For a copied page or annotation: whatever names fields calls them as the target does.
void RenameFieldsInActions(const SDF::Obj* original, SDF::Obj* copy, FormMerger& form);
/// The same for one action, and those that follow it.
void RenameFieldsInAction(const SDF::Obj* original, SDF::Obj* copy, FormMerger& form);

/// A button that resets all fields from now on resets those that there are.
void NameFieldsToReset(SDF::SDFDoc& doc);

}  // namespace vnx::PDF
