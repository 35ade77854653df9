#include "PDF/Struct/STree.h"

#include "PDF/Struct/Kids.h"
#include "PDF/Utility/Entries.h"
#include "SDF/NameTree.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Struct {

using SDF::Obj;

STree STree::Create(SDF::SDFDoc& doc) {
    Obj* root = doc.GetRoot()->FindDict("StructTreeRoot");
    if (!root) {
        root = doc.GetRoot()->Put("StructTreeRoot", doc.CreateIndirectDict());
        root->PutName("Type", "StructTreeRoot");
        root->PutNumber("ParentTreeNextKey", 0);
        doc.GetRoot()->FindOrPutDict("MarkInfo")->PutBool("Marked", true);
    }
    return STree(root);
}

bool STree::IsValid() const { return IsDict(mp_dict); }
Obj* STree::GetRoleMap() const { return FindEntry(mp_dict, "RoleMap"); }
int STree::GetNumKids() const { return Kids::Count(mp_dict); }
SElement STree::GetKid(int index) const { return SElement(Kids::At(mp_dict, index)); }

SElement STree::GetElement(std::string_view id) const {
    const SDF::NameTree ids(FindEntry(mp_dict, "IDTree", Obj::e_dict));
    return SElement(ids.IsValid() ? ids.GetValue(id) : nullptr);
}

void STree::Insert(const SElement& kid, int insert_before) {
    Kids::InsertElement(mp_dict, kid.GetSDFObj(), insert_before);
}

}  // namespace vnx::PDF::Struct
