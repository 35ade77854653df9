#pragma once

#include "SDF/NTreeNode.h"

namespace vnx::SDF {

using NameTreeIterator = NTreeNode;

/// Maps strings of bytes to objects: a light handle over the tree's root dictionary.
class VNX_API NameTree {
public:
    explicit NameTree(Obj* root = nullptr) : mp_root(root) {}

    /// The tree of that name in the catalog's /Names, made if it is missing.
    static NameTree Create(SDFDoc& doc, std::string_view name);
    /// Invalid when the document has no such tree.
    static NameTree Find(const SDFDoc& doc, std::string_view name);

    bool IsValid() const { return mp_root != nullptr; }
    Obj* GetSDFObj() const { return mp_root; }

    NameTreeIterator Begin() const;
    NameTreeIterator End() const { return {}; }
    NameTreeIterator Find(std::string_view key) const;
    /// Null when there is none.
    Obj* GetValue(std::string_view key) const;

    void Put(std::string_view key, ObjPtr value);
    /// Stores a reference to an indirect object, and a copy of a direct one.
    void Put(std::string_view key, const Obj* value) { Put(key, value ? value->Clone() : nullptr); }
    void Erase(std::string_view key) { Find(key).Erase(); }
    void Erase(NameTreeIterator& pos) { pos.Erase(); }

private:
    Obj* mp_root;
};

}  // namespace vnx::SDF
