#include "SDF/Save/PageLeaves.h"

#include <unordered_set>

namespace vnx::SDF {

PageLeaves::PageLeaves(const Obj* catalog) {
    std::vector<Leaf> due;
    std::unordered_set<const Obj*> seen_kids;
    if (Obj* root = catalog ? catalog->FindObj("Pages") : nullptr)
        due.push_back({root, nullptr, 0, {}});

    while (!due.empty()) {
        Leaf next = due.back();
        due.pop_back();
        if (!next.page->IsDict())
            continue;
        Obj* kids = next.page->FindArray("Kids");
        if (!kids) {
            if (next.page->FindName("Type") != "Pages")
                leaves.push_back(next);
        } else if (seen_kids.insert(Identity(kids)).second) {
            nodes.push_back(next.page);
            for (size_t i = 0; i < e_inheritable_keys.size(); ++i)
                if (Obj* value = next.page->FindObj(e_inheritable_keys[i]))
                    next.inherited[i] = value;
            for (size_t i = kids->Size(); i-- > 0;)
                due.push_back({kids->GetAt(i), kids, i, next.inherited});
        }
    }
}

}  // namespace vnx::SDF
