#pragma once

#include <vector>

#include "PDF/Annots/Typesetter.h"

namespace vnx::PDF::Annots {

/// The options that the field's value names, in its order; -1 for one that the list lacks.
VNX_API std::vector<int> GetSelectedOptionIndices(const Field& field);

/// The value itself when it is the export value of no option.
UString FindDisplayText(const Field& field, const UString& value);

/// As many options as fit, scrolled so that the first one chosen shows, with a bar behind each that is chosen.
void WriteListBox(const Field& widget, const FieldCanvas& canvas);

}  // namespace vnx::PDF::Annots
