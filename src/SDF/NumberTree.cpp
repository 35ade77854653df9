#include "SDF/NumberTree.h"

#include "SDF/Number.h"

namespace vnx::SDF {

NumberTreeIterator NumberTree::Begin() const { return NTreeNode::Find(mp_root, "Nums", nullptr); }

NumberTreeIterator NumberTree::Find(int key) const {
    const Number number(key);
    return NTreeNode::Find(mp_root, "Nums", &number);
}

Obj* NumberTree::GetValue(int key) const {
    const NumberTreeIterator pos = Find(key);
    return pos.HasNext() ? pos.Value() : nullptr;
}

void NumberTree::Put(int key, ObjPtr value) { NTreePut(mp_root, Number(key), std::move(value)); }

}  // namespace vnx::SDF
