#pragma once

#include <vector>

#include "FDF/FDFDoc.h"
#include "PDF/PDFDoc.h"

// The exchange of data between PDF and FDF documents: the work behind PDFDoc::FDFExtract and PDFDoc::FDFMerge.
// An FDF document has no pages. Its annotations name theirs by /Page, counted from 0; its destinations by a number
// counted from 1, as web viewers read them.

namespace vnx::FDF {

/// The fully qualified name of the field that an extracted widget belongs to, where /T is but the last part of it.
constexpr const char* e_field_name_key = "FieldName";

std::unique_ptr<FDFDoc> ExtractFormData(SDF::SDFDoc& doc, PDF::PDFDoc::ExtractFlag flag);
void MergeFormData(SDF::SDFDoc& doc, const FDFDoc& fdf_doc);

/// A field's value for use in `doc`, free of references into its own document. Null for none, and for a stream.
SDF::ObjPtr CopyFieldValue(const SDF::Obj* value, SDF::SDFDoc& doc);

/// The action dictionaries of an annotation with all that follow them, each once.
/// An annotation and its copy give theirs in the same order.
std::vector<SDF::Obj*> CollectActions(const SDF::Obj* annot);

}  // namespace vnx::FDF
