#include "SDF/ObjGraph.h"

#include <algorithm>
#include <unordered_set>

#include "SDF/Indirect.h"
#include "SDF/SDFDoc.h"
#include "SDF/StandIns.h"

namespace vnx::SDF {

void AppendReferences(const Obj& direct, std::vector<Indirect*>& references) {
    if (direct.IsIndirect()) {
        references.push_back(direct.GetIndirect());
    } else if (direct.IsArray()) {
        for (const Obj* element : direct.Elements())
            AppendReferences(*element, references);
    } else if (direct.HasDict()) {
        for (const auto [key, value] : direct.Entries())
            AppendReferences(*value, references);
    }
}

std::vector<Indirect*> CollectReachable(const Obj& start, const std::function<bool(Indirect&)>& enter) {
    std::vector<Indirect*> reached, pending;
    const auto push_references = [&pending](const Obj& obj) {
        const size_t first = pending.size();
        AppendReferences(obj, pending);
        std::reverse(pending.begin() + first, pending.end());
    };

    std::unordered_set<const Indirect*> seen;
    push_references(start);
    while (!pending.empty()) {
        Indirect* record = pending.back();
        pending.pop_back();
        const bool is_gone = record->IsFree() && record->GetObjNum() != 0;
        if (!seen.insert(record).second || (enter && !enter(*record)) || is_gone)
            continue;
        reached.push_back(record);
        if (record->IsContainer())
            push_references(*record->Resolve());
    }
    return reached;
}

std::vector<Indirect*> SelectUnreferenced(const SDFDoc& doc, std::vector<Indirect*> candidates) {
    std::unordered_set<const Indirect*> used;
    const auto is_new = [&](const Indirect& record) { return used.insert(&record).second; };
    CollectReachable(*doc.GetTrailer(), is_new);
    for (const auto& [gap, page] : GetChangedPlaceholders(doc.GetImpl()))
        CollectReachable(*page, is_new);
    std::erase_if(candidates, [&](const Indirect* record) { return used.contains(record); });
    return candidates;
}

void DirtCleaner::Clean(const Obj& unused) {
    if (!unused.GetDoc())
        return;
    for (Indirect* record : SelectUnreferenced(*unused.GetDoc(), CollectReachable(unused))) {
        record->NotifyModified(false);
        m_cleaned.push_back(record);
    }
}

}  // namespace vnx::SDF
