#pragma once

#include <cstddef>
#include <unordered_set>
#include <vector>

#include "Common/Export.h"
#include "Common/UString.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

/// A position among the leaves of a field tree, PDF or FDF. It goes by /Kids alone, passes over
/// whatever is no dictionary, and enters no node twice, so it ends whatever the links say.
class VNX_API FieldTreeWalk {
public:
    /// One step down: which element of an array of nodes.
    struct Level {
        SDF::Obj* kids;
        size_t index;
    };

    FieldTreeWalk() = default;
    /// Stands on the first leaf below the array `fields`, which may be null.
    explicit FieldTreeWalk(SDF::Obj* fields);
    /// Stands on the leaf at the end of `path`, which leads down from the top.
    explicit FieldTreeWalk(std::vector<Level> path);

    /// Null at the end.
    SDF::Obj* GetLeaf() const { return mp_leaf; }
    /// The partial names of the nodes from the top down to the leaf, joined by dots.
    UString GetName() const;
    void Next();

    /// Goes on until `node`, leaf or not, lies on the path and returns its name; empty when it never does.
    UString FindNameOf(const SDF::Obj* node);

private:
    void Settle();
    UString GetName(size_t depth) const;

    std::vector<Level> m_stack;
    std::unordered_set<const SDF::Obj*> m_entered;
    SDF::Obj* mp_leaf = nullptr;
};

}  // namespace vnx::PDF
