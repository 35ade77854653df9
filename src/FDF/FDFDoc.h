#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "Common/Export.h"
#include "Common/UString.h"
#include "FDF/FDFFieldIterator.h"
#include "PDF/Field.h"
#include "SDF/SDFDoc.h"

namespace vnx::FDF {

/// Form data: the values of a form's fields, and annotations, apart from the PDF document they belong to.
/// PDFDoc::FDFExtract makes one, PDFDoc::FDFMerge applies it.
class VNX_API FDFDoc {
public:
    /// A new, empty one.
    FDFDoc();
    explicit FDFDoc(const UString& filepath);
    explicit FDFDoc(std::unique_ptr<Filters::Filter> stream);
    /// Copies the bytes.
    explicit FDFDoc(std::span<const uint8_t> buf);
    explicit FDFDoc(std::unique_ptr<SDF::SDFDoc> sdfdoc) : mp_doc(std::move(sdfdoc)) {}

    SDF::SDFDoc& GetSDFDoc() const { return *mp_doc; }
    SDF::Obj* GetTrailer() const { return mp_doc->GetTrailer(); }
    SDF::Obj* GetRoot() const { return mp_doc->GetRoot(); }
    /// The dictionary that holds all the data. Throws when the file has none.
    SDF::Obj* GetFDF() const;
    bool IsModified() const { return mp_doc->IsModified(); }
    void Save(const UString& path);

    /// Of the PDF document that the data belongs to.
    UString GetPdfFileName() const;
    void SetPdfFileName(const UString& filepath);
    SDF::Obj* GetID() const;
    void SetID(const SDF::Obj* id);

    FDFFieldIterator FieldBegin() const;
    FDFFieldIterator FieldEnd() const { return {}; }
    /// Finds leaves only.
    FDFFieldIterator FieldFind(const UString& field_name) const;
    /// The field of that name, which is made if need be. The handle is empty when the file is no FDF file.
    FDFField FieldCreate(const UString& field_name, PDF::Field::Type type, const SDF::Obj* field_value = nullptr);
    /// `type` decides whether the text is stored as a name, as a string, or not at all.
    FDFField FieldCreate(const UString& field_name, PDF::Field::Type type, const UString& field_value);

private:
    std::unique_ptr<SDF::SDFDoc> mp_doc;
};

/// Appends a node with that partial name to `container`, a field or the array of top-level fields.
SDF::Obj* AppendFieldNode(SDF::Obj* container, std::u16string_view partial_name);

}  // namespace vnx::FDF
