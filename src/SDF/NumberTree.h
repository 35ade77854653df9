#pragma once

#include "SDF/NTreeNode.h"

namespace vnx::SDF {

using NumberTreeIterator = NTreeNode;

/// Maps integers to objects: a light handle over the tree's root dictionary.
class VNX_API NumberTree {
public:
    explicit NumberTree(Obj* root = nullptr) : mp_root(root) {}

    bool IsValid() const { return mp_root != nullptr; }
    Obj* GetSDFObj() const { return mp_root; }

    NumberTreeIterator Begin() const;
    NumberTreeIterator End() const { return {}; }
    NumberTreeIterator Find(int key) const;
    /// Null when there is none.
    Obj* GetValue(int key) const;

    void Put(int key, ObjPtr value);
    /// Stores a reference to an indirect object, and a copy of a direct one.
    void Put(int key, const Obj* value) { Put(key, value ? value->Clone() : nullptr); }
    void Erase(int key) { Find(key).Erase(); }
    void Erase(NumberTreeIterator& pos) { pos.Erase(); }

private:
    Obj* mp_root;
};

}  // namespace vnx::SDF
