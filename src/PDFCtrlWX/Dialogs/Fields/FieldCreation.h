#pragma once

#include "PDF/Annot.h"
#include "PDF/Field.h"

namespace vnx::PDF {

class PDFDoc;

// For the tools that draw new form fields.

/// Such as "TextField_2".
UString MakeUniqueFieldName(const PDFDoc& doc, Field::Type type);

/// What a viewer's configuration calls the model for such a field: "TextField", "ComboBox" and so on. Null for a
/// signature.
const char* GetDefaultWidgetName(Field::Type type, bool is_combo);
/// Gives a new widget the look of another, which may belong to another document.
void ApplyDefaultWidgetSettings(const Annot& widget, const Annot& pattern);

/// Takes a field out of the form's list, or out of the list of its parent.
void RemoveFromFieldArray(SDF::Obj* fields, const SDF::Obj* field);

}  // namespace vnx::PDF
