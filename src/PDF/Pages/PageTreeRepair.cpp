#include "PDF/Pages/PageTreeRepair.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/Save/PageLeaves.h"

namespace vnx::PDF {
namespace {

using SDF::DocImpl;
using SDF::Indirect;
using SDF::Obj;
using SDF::PageLeaves;

using Nodes = std::vector<Indirect*>;  ///< Pages are nodes, too.

bool HasKids(const Obj& node) { return node.FindName("Type") == "Pages" && node.FindArray("Kids"); }

/// What is left of a page tree beside that which can be reached.
struct Remains {
    Remains(DocImpl& doc, const PageLeaves& tree) {
        std::unordered_set<const Obj*> reached;
        for (const PageLeaves::Leaf& leaf : tree.leaves)
            reached.insert(leaf.page);
        for (const PageLeaves::Node& node : tree.nodes)
            reached.insert(node.dict);
        for (Indirect* record : doc.GetXRef().Records())
            if (record && !record->IsFree() && !reached.contains(record) && record->IsDict())
                Add(*record);
    }

    void Add(Indirect& record) {
        const std::string_view type = record.FindName("Type");
        const Obj* parent = record.HasKey("Parent") ? record.GetValue("Parent") : nullptr;
        if (type == "Catalog")
            catalog = &record;
        else if (parent && (type == "Page" || HasKids(record)) && !HasKids(*parent))
            orphans[parent->IsIndirect() ? parent->GetIndirect() : nullptr].push_back(&record);
        else if (!parent && HasKids(record) && (!root || root->FindInt("Count") <= record.FindInt("Count")))
            root = &record;
    }

    Indirect* catalog = nullptr;
    Indirect* root = nullptr;
    /// By the node above them, which is lost. Null where its number is lost as well.
    std::map<const Indirect*, Nodes> orphans;
};

Indirect* MakeNode(DocImpl& doc, Nodes kids) {
    // Pages mostly have ascending numbers, but for the first one of a linearized file.
    const Indirect* first_dict = doc.GetXRef().Find(doc.GetFileInfo().first_obj_num);
    const auto first_page = static_cast<uint32_t>(first_dict ? first_dict->FindInt("O") : 0);
    std::ranges::sort(
        kids, {}, [first_page](const Indirect* kid) { return kid->GetObjNum() == first_page ? 0 : kid->GetObjNum(); });

    Indirect* node = doc.GetOwner().CreateIndirectDict()->GetIndirect();
    node->PutName("Type", "Pages");
    node->PutNumber("Count", 0);
    Obj* list = node->PutArray("Kids");
    for (Indirect* kid : kids) {
        list->PushBack(kid);
        kid->Put("Parent", node);
    }
    return node;
}

/// False if none can be filled.
bool FillGaps(DocImpl& doc, const PageLeaves& tree, std::map<const Indirect*, Nodes>& orphans) {
    bool has_filled = false;
    for (const PageLeaves::Node& node : tree.nodes) {
        Obj* kids = node.dict->FindArray("Kids");
        for (size_t i = 0; i < kids->Size(); ++i) {
            const Obj* kid = kids->GetAt(i);
            auto found = orphans.find(kid->IsIndirect() ? kid->GetIndirect() : nullptr);
            if (found == orphans.end())
                found = orphans.find(nullptr);
            if (kid->IsDict() || found == orphans.end())
                continue;
            Obj* restored = MakeNode(doc, std::move(found->second));
            restored->Put("Parent", node.dict);
            kids->Replace(i, restored);
            orphans.erase(found);
            has_filled = true;
        }
    }
    return has_filled;
}

/// False if nothing is left of the tree.
bool RestoreRoot(DocImpl& doc, Obj* catalog, const Remains& remains) {
    Nodes nodes;
    if (remains.root)
        nodes.push_back(remains.root);
    for (const auto& [parent, kids] : remains.orphans)
        nodes.insert(nodes.end(), kids.begin(), kids.end());
    if (nodes.empty())
        return false;

    if (!catalog) {
        catalog = remains.catalog ? remains.catalog : doc.GetOwner().CreateIndirectDict();
        catalog->PutName("Type", "Catalog");
        doc.GetTrailer()->Put("Root", catalog);
    }
    catalog->Put("Pages", nodes.size() == 1 && remains.root ? remains.root : MakeNode(doc, std::move(nodes)));
    return true;
}

}  // namespace

void RepairPageTree(SDF::SDFDoc& owner) {
    DocImpl& doc = owner.GetImpl();
    if (!doc.GetFileInfo().is_repaired || doc.IsLocked())
        return;
    Obj* catalog = doc.GetTrailer()->FindDict("Root");
    const PageLeaves tree(catalog ? *catalog : *doc.GetTrailer());
    const auto is_there = [](const PageLeaves::Leaf& leaf) { return leaf.page->IsDict(); };
    if (!tree.leaves.empty() && std::ranges::all_of(tree.leaves, is_there))
        return;

    Remains remains(doc, tree);
    const bool has_root = !tree.nodes.empty();
    if (!(has_root ? FillGaps(doc, tree, remains.orphans) : RestoreRoot(doc, catalog, remains)))
        return;
    SDF::RaisePageCounts(doc);
    SDF::NoteDamage(owner, {"The page tree is damaged. Some pages may be missing, or stand in another order"});
}

}  // namespace vnx::PDF
