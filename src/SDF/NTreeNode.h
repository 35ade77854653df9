#pragma once

#include <unordered_set>
#include <vector>

#include "SDF/Obj.h"

namespace vnx::SDF {

/// A position in a name tree or number tree, good until the tree changes.
class VNX_API NTreeNode {
public:
    /// The end of any tree.
    NTreeNode() = default;

    /// `leaf_key` is "Names" or "Nums". A null `key` asks for the first pair. The end: no such pair.
    static NTreeNode Find(Obj* root, const char* leaf_key, const Obj* key);
    /// Numbers by value, strings by their bytes: negative, 0 or positive.
    static int CompareKeys(const Obj& key1, const Obj& key2);

    /// False at the end.
    bool HasNext() const { return !m_levels.empty(); }
    void Increment();
    Obj* Key() const;
    Obj* Value() const;
    void SetValue(ObjPtr value);
    bool Equal(const NTreeNode& other) const { return m_levels == other.m_levels; }
    /// Takes the pair out of its tree; the position becomes the end.
    void Erase();

    bool operator==(const NTreeNode& other) const { return Equal(other); }
    NTreeNode& operator++() {
        Increment();
        return *this;
    }

private:
    /// The /Kids of a node, or at the last level the pairs of a leaf.
    struct Level {
        Obj* array;
        size_t pos;
        bool is_leaf;

        bool operator==(const Level&) const = default;
    };

    bool Enter(Obj* node, const Obj* key);
    void Settle(const Obj* key);
    bool JumpTo(const Obj& key);
    Obj* GetPairElement(size_t offset) const;

    std::vector<Level> m_levels;
    std::unordered_set<const Obj*> m_visited;
    const char* mp_leaf_key = nullptr;
};

/// What a node's array may hold: kids, or keys and values.
inline constexpr size_t e_max_node_elements = 40;

/// Inserts or replaces a pair, splitting the nodes that grow too large.
void NTreePut(Obj* root, const Obj& key, ObjPtr value);

}  // namespace vnx::SDF
