#include "FDF/FDFField.h"

#include "Common/Exception.h"
#include "FDF/FieldNodes.h"
#include "PDF/Utility/Entries.h"
#include "PDF/Utility/FieldTreeWalk.h"

namespace vnx::FDF {

SDF::Obj* FDFField::FindAttribute(SDF::DictKey key) const { return PDF::FindEntry(mp_leaf_node, key); }

void FDFField::SetValue(const SDF::Obj* value) {
    VNX_CHECK(mp_leaf_node, "Field is not valid.");
    const auto put = [&] { PDF::PutOrErase(mp_leaf_node, "V", value); };
    if (const SDF::SDFDoc* doc = mp_leaf_node->GetDoc())
        doc->GetImpl().GetAttachment<KnownFields>().Keep(put);
    else
        put();
}

UString FDFField::GetPartialName() const { return PDF::FindText(mp_leaf_node, "T"); }

UString FDFField::GetName() const { return PDF::FieldTreeWalk(mp_root).FindNameOf(mp_leaf_node); }

}  // namespace vnx::FDF
