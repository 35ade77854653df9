#pragma once

#include <atomic>
#include <memory>
#include <unordered_set>

#include "SDF/DocImpl.h"

namespace vnx::PDF {

/// The links of a document's outline that bookmarks must not follow, since they lead back to an item met before,
/// or too deep. Any number of readers may use it at once.
class OutlineCycleGuard : public SDF::DocAttachment {
public:
    /// Walks the outline that begins with `first`, unless nothing has changed since the last walk.
    static void Run(SDF::Obj* first);

    static bool IsNextCut(const SDF::Obj* item);
    static bool AreChildrenCut(const SDF::Obj* item);

private:
    struct Cuts {
        const SDF::Obj* first;
        uint64_t change_count;
        std::unordered_set<const SDF::Obj*> no_next, no_children;
        bool has_loop = false;

        void Find(SDF::Obj* first_item);
    };

    static std::shared_ptr<const Cuts> GetCuts(const SDF::Obj* item);

    std::atomic<std::shared_ptr<const Cuts>> mp_cuts;
};

}  // namespace vnx::PDF
