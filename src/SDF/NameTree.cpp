#include "SDF/NameTree.h"

#include "SDF/SDFDoc.h"
#include "SDF/Str.h"

namespace vnx::SDF {

NameTree NameTree::Create(SDFDoc& doc, std::string_view name) {
    Obj* node = doc.GetTrailer();
    for (const DictKey key : {DictKey("Root"), DictKey("Names"), DictKey(name)}) {
        Obj* next = node->FindDict(key);
        node = next ? next : node->Put(key, doc.CreateIndirectDict());
    }
    if (!node->FindArray("Kids"))
        node->FindOrPutArray("Names");
    return NameTree(node);
}

NameTree NameTree::Find(const SDFDoc& doc, std::string_view name) {
    Obj* node = doc.GetTrailer();
    for (const DictKey key : {DictKey("Root"), DictKey("Names"), DictKey(name)})
        node = node ? node->FindDict(key) : nullptr;
    return NameTree(node);
}

NameTreeIterator NameTree::Begin() const { return NTreeNode::Find(mp_root, "Names", nullptr); }

NameTreeIterator NameTree::Find(std::string_view key) const {
    const Str string(key);
    return NTreeNode::Find(mp_root, "Names", &string);
}

Obj* NameTree::GetValue(std::string_view key) const {
    const NameTreeIterator pos = Find(key);
    return pos.HasNext() ? pos.Value() : nullptr;
}

void NameTree::Put(std::string_view key, ObjPtr value) { NTreePut(mp_root, Str(key), std::move(value)); }

}  // namespace vnx::SDF
