#pragma once

#include <unordered_set>

#include "SDF/DocImpl.h"

namespace vnx::PDF::acroforms {

/// Callers give all widgets of a field the same answer, and draw them, one after the other: there may be thousands.
struct LastAnswered : SDF::DocAttachment {
    void BeforeReOpen() override { terminal = nullptr; }

    const SDF::Obj* terminal = nullptr;
    std::unordered_set<const SDF::Obj*> drawn;  ///< Widgets that show the answer.
    uint64_t change_count = 0;                  ///< Of the document, since when all this holds.
};

}  // namespace vnx::PDF::acroforms
