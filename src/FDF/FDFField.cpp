#include "FDF/FDFField.h"

#include "Common/Exception.h"
#include "PDF/Utility/Entries.h"
#include "PDF/Utility/FieldTreeWalk.h"

namespace vnx::FDF {

SDF::Obj* FDFField::FindAttribute(SDF::DictKey key) const { return PDF::FindEntry(mp_leaf_node, key); }

void FDFField::SetValue(const SDF::Obj* value) {
    VNX_CHECK(mp_leaf_node, "Field is not valid.");
    PDF::PutOrErase(mp_leaf_node, "V", value);
}

UString FDFField::GetPartialName() const { return PDF::FindText(mp_leaf_node, "T"); }

UString FDFField::GetName() const { return PDF::FieldTreeWalk(mp_root).FindNameOf(mp_leaf_node); }

}  // namespace vnx::FDF
