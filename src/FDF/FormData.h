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

/// Copies the values of fields for use in `doc`, free of references into their own document.
class ValueCopier {
public:
    explicit ValueCopier(SDF::SDFDoc& doc) : m_doc(doc) {}

    /// A stream, which holds a long answer, becomes a string. Null for none.
    SDF::ObjPtr Copy(const SDF::Obj* value);

private:
    SDF::SDFDoc& m_doc;
    uint64_t m_stream_bytes_left = 256 << 20;  // thousands of fields can share one long answer
};

/// The action dictionaries of an annotation with all that follow them, each once.
/// An annotation and its copy give theirs in the same order.
std::vector<SDF::Obj*> CollectActions(const SDF::Obj* annot);

}  // namespace vnx::FDF
