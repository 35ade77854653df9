#pragma once

#include <array>
#include <vector>

#include "SDF/Obj.h"

namespace vnx::SDF {

/// The page tree as far as saving must know it. Kids that are no dictionaries, and nodes met again, are passed over.
struct PageLeaves {
    static constexpr std::array<const char*, 4> e_inheritable_keys = {"Resources", "MediaBox", "CropBox", "Rotate"};
    using Inherited = std::array<Obj*, e_inheritable_keys.size()>;

    struct Leaf {
        Obj* page;
        Obj* kids;  ///< The array that holds it at `index`; null for a page that is the whole tree.
        size_t index;
        Inherited inherited;
    };

    /// `catalog` may be null.
    explicit PageLeaves(const Obj* catalog);

    std::vector<Leaf> leaves;  ///< In page order.
    std::vector<Obj*> nodes;
};

}  // namespace vnx::SDF
