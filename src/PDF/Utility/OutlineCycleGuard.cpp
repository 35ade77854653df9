#include "PDF/Utility/OutlineCycleGuard.h"

#include <vector>

#include "Common/Limits.h"
#include "PDF/Utility/Entries.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using SDF::Obj;

void OutlineCycleGuard::Run(Obj* first) {
    SDF::DocImpl& doc = first->GetDoc()->GetImpl();
    std::shared_ptr<const Cuts> cuts = GetCuts(first);
    if (!cuts || cuts->first != first || cuts->change_count != doc.GetWatchedChangeCount()) {
        const auto found = std::make_shared<Cuts>(first, doc.GetWatchedChangeCount());
        found->Find(first);
        doc.GetAttachment<OutlineCycleGuard>().mp_cuts = cuts = found;
    }

    if (SDF::PDFAComplianceImpl* errors = doc.GetPDFAErrors(); errors && cuts->has_loop) {
        errors->AddError(SDF::PDFA::e_PDFA0_1_1);
        if (errors->m_convert)
            doc.GetRoot()->Erase("Outlines");
    }
}

bool OutlineCycleGuard::IsNextCut(const Obj* item) {
    const auto cuts = GetCuts(item);
    return cuts && cuts->no_next.contains(SDF::Identity(item));
}

bool OutlineCycleGuard::AreChildrenCut(const Obj* item) {
    const auto cuts = GetCuts(item);
    return cuts && cuts->no_children.contains(SDF::Identity(item));
}

std::shared_ptr<const OutlineCycleGuard::Cuts> OutlineCycleGuard::GetCuts(const Obj* item) {
    const SDF::SDFDoc* doc = item->GetDoc();
    const auto* guard = doc ? doc->GetImpl().FindAttachment<OutlineCycleGuard>() : nullptr;
    return guard ? guard->mp_cuts.load() : nullptr;
}

void OutlineCycleGuard::Cuts::Find(Obj* first_item) {
    struct Link {
        Obj* from;
        bool to_child;
        int depth;
    };
    std::unordered_set<const Obj*> visited;
    std::vector<Link> links;
    const auto visit = [&](Obj* item, int depth) {
        visited.insert(Watched(item));
        links.push_back({item, false, depth});
        links.push_back({item, true, depth + 1});  // taken first: children come before the next sibling
    };

    visit(first_item, 1);
    while (!links.empty()) {
        const Link link = links.back();
        links.pop_back();
        Obj* item = link.from->FindDict(link.to_child ? "First" : "Next");
        if (!item)
            continue;
        const bool is_repeat = visited.contains(item);
        has_loop |= is_repeat;
        if (is_repeat || link.depth > Common::Limits::e_max_outline_depth)
            (link.to_child ? no_children : no_next).insert(link.from);
        else
            visit(item, link.depth);
    }
}

}  // namespace vnx::PDF
