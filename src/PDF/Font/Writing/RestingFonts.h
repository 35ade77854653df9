#pragma once

#include "PDF/Font/Font.h"
#include "SDF/DocImpl.h"

/// New fonts that a program still holds when a save, or the optimizer, has put what was written with them into fonts of
/// their own, and any that a save leaves out because nothing uses them. Their handles go on with a copy that lies
/// outside the document, so that no file gets the whole program. Once such a font is asked for its object, to write
/// with it, the document gets that anew, and the next save rebuilds it as it did before.
namespace vnx::PDF::Fnt::RestingFonts {

/// Before a new font is replaced or deleted. False when no program holds it.
bool KeepInUse(SDF::Obj& font_dict);

/// Before a save leaves out an object, whatever that is.
void KeepUnused(SDF::Obj& unused);

/// Whether the handle goes on with a copy.
bool IsResting(const Font& font);

/// The object in the program's document that stands for `font_dict`, which most often is that itself.
SDF::Obj* FindInDocument(SDF::Obj& font_dict);

/// Deletes the copies that nobody holds any more.
void FreeUnused(SDF::DocImpl& doc);

}  // namespace vnx::PDF::Fnt::RestingFonts
