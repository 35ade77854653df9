#include "PDF/Forms/FieldTree.h"

#include "PDF/Forms/AcroForms.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Security/SignatureRegistry.h"

namespace vnx::PDF::acroforms {

using SDF::Obj;

Obj* GetSiblings(const Obj* node) {
    const Obj* parent = node->FindDict("Parent");
    return parent ? parent->FindArray("Kids") : FindEntry(GetAcroForm(*node->GetDoc()), "Fields");
}

bool IsSigned(const SDF::SDFDoc& doc) {
    return std::any_of(FieldBegin(doc), FieldIterator(), [&doc](const Field& field) {
        const Obj* const signature = field.IsSignature() ? field.GetValue() : nullptr;
        const Obj* const signed_range = FindEntry(signature, "ByteRange", Obj::e_array);
        return signed_range && signed_range->Size() > 0 &&
               !doc.GetImpl().GetSignatures().FindSigner(SDF::Identity(signature));  // the save signs anew
    });
}

}  // namespace vnx::PDF::acroforms
