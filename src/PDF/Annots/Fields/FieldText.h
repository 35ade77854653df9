#pragma once

#include "PDF/Annots/Typesetter.h"

namespace vnx::PDF::Annots {

/// Writes the value of a text or choice field as a text object: one line, a comb, wrapped lines or a list.
/// The handle stands on the widget.
void WriteFieldText(const Field& widget, const FieldCanvas& canvas);

}  // namespace vnx::PDF::Annots
