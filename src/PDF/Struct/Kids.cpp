#include "PDF/Struct/Kids.h"

#include "Common/Exception.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Struct::Kids {

using SDF::Obj;

int Count(const Obj* parent) {
    Obj* const kids = FindEntry(parent, "K");
    return static_cast<int>(OneOrMany(kids).size());
}

Obj* At(const Obj* parent, int index) {
    if (index >= Count(parent))
        return nullptr;
    Obj* kids = FindEntry(parent, "K");
    if (kids && kids->IsArray())
        return kids->GetAt(index);
    return index == 0 ? kids : nullptr;
}

Obj* MakeArray(Obj* parent) {
    if (Obj* kids = parent->FindArray("K"))
        return kids;
    SDF::ObjPtr only_kid = parent->Take("K");
    Obj* kids = parent->PutArray("K");
    if (only_kid && !only_kid->IsNull())
        kids->PushBack(std::move(only_kid));
    return kids;
}

void InsertElement(Obj* parent, Obj* element, int position) {
    VNX_CHECK(parent && element, "Operation on invalid object");
    CheckExists(element);
    const size_t index = position < 0 ? SIZE_MAX : position;
    MakeArray(parent)->Insert(index, SDF::Identity(element))->Put("P", SDF::Identity(parent));
}

}  // namespace vnx::PDF::Struct::Kids
