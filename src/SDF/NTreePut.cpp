// Insertion into name trees and number trees.

#include <algorithm>

#include "Common/Exception.h"
#include "SDF/Dict.h"
#include "SDF/NTreeNode.h"

namespace vnx::SDF {
namespace {

/// In a node that is split.
constexpr size_t e_kept_elements = 20;

/// A node that was passed on the way down, and the kid that was taken.
struct Step {
    Obj* node;
    size_t kid;
};

bool IsLess(const Obj& key1, const Obj& key2) { return NTreeNode::CompareKeys(key1, key2) < 0; }

Obj* GetLimit(const Obj& node, size_t index) { return node.GetValue("Limits")->GetAt(index); }

void ExtendLimits(Obj& node, const Obj& key) {
    Obj* limits = node.FindObj("Limits");
    if (limits && IsLess(key, *limits->GetAt(0)))
        limits->Replace(0, &key);
    else if (limits && IsLess(*limits->GetAt(1), key))
        limits->Replace(1, &key);
}

void SetLimits(Obj& node, const Obj& least, const Obj& greatest) {
    Obj* limits = node.PutArray("Limits");
    limits->PushBack(&least);
    limits->PushBack(&greatest);
}

/// Sets the limits to what the node's array, /Kids or that of a leaf, holds.
void RenewLimits(Obj& node, std::string_view array_key) {
    const std::span<Obj* const> elements = node.GetValue(array_key)->Elements();
    const bool is_leaf = array_key != "Kids";
    const Obj* least = is_leaf ? elements.front() : GetLimit(*elements.front(), 0);
    const Obj* greatest = is_leaf ? elements[elements.size() - 2] : GetLimit(*elements.back(), 1);
    SetLimits(node, *least, *greatest);
}

/// Some programs write none.
bool HasLimits(const Obj& node, const Obj& key) {
    const Obj* const limits = node.IsDict() ? node.FindArray("Limits") : nullptr;
    return limits && limits->Size() >= 2 && limits->GetAt(0)->GetType() == key.GetType() &&
           limits->GetAt(1)->GetType() == key.GetType();
}

/// Null: there are nodes that don't say which keys they hold.
Obj* FindLeaf(Obj* node, const Obj& key, const char* leaf_key, std::vector<Step>& path) {
    std::unordered_set<const Obj*> seen;
    while (Obj* kids = node->FindArray("Kids")) {
        VNX_CHECK(seen.insert(Identity(node)).second, "NameTreeIterator is corrupt");
        if (kids->Size() == 0) {
            Obj* leaf = kids->PushBack(Dict::CreateIndirect(node->GetDoc()));
            leaf->PutArray(leaf_key);
            SetLimits(*leaf, key, key);
        }
        if (kids->Size() > 1 &&
            !std::ranges::all_of(kids->Elements(), [&](const Obj* each) { return HasLimits(*each, key); }))
            return nullptr;
        size_t kid = 0;
        while (kid + 1 < kids->Size() && IsLess(*GetLimit(*kids->GetAt(kid), 1), key))
            ++kid;
        path.push_back({node, kid});
        node = kids->GetAt(kid);
    }
    return node;
}

void PutInLeaf(Obj& pairs, const Obj& key, ObjPtr value) {
    VNX_CHECK(pairs.Size() % 2 == 0, "The size of Names array in the NameTree is not an even number");
    size_t pos = 0;
    while (pos < pairs.Size() && IsLess(*pairs.GetAt(pos), key))
        pos += 2;
    if (pos < pairs.Size() && !IsLess(key, *pairs.GetAt(pos))) {
        pairs.Replace(pos + 1, std::move(value));
    } else {
        pairs.Insert(pos, std::move(value));
        pairs.Insert(pos, &key);
    }
}

/// A new node that takes the elements of `node` from `first` on. They are moved, so pointers to them stay good.
Obj* SplitOff(Obj& node, std::string_view array_key, size_t first) {
    Obj* array = node.GetValue(array_key);
    std::vector<ObjPtr> moved;
    Obj* sibling = Dict::CreateIndirect(node.GetDoc());
    while (array->Size() > first)
        moved.push_back(array->TakeAt(array->Size() - 1));

    Obj* new_array = sibling->PutArray(array_key);
    std::for_each(moved.rbegin(), moved.rend(),
                  [new_array](ObjPtr& element) { new_array->PushBack(std::move(element)); });
    RenewLimits(*sibling, array_key);
    return sibling;
}

/// Gives the root a single kid that takes its elements.
Obj* PushDown(Obj& root, std::string_view array_key) {
    Obj* kid = SplitOff(root, array_key, 0);
    root.Erase(array_key);
    root.Erase("Limits");
    return root.PutArray("Kids")->PushBack(kid);
}

/// Some programs write a single leaf, whatever its size: that becomes many at once.
void RebalanceTree(Obj* node, std::string_view array_key, std::vector<Step>& path) {
    for (; node->GetValue(array_key)->Size() > e_max_node_elements; path.pop_back()) {
        if (path.empty()) {
            path.push_back({node, 0});
            node = PushDown(*node, array_key);
        }
        const auto [parent, kid] = path.back();
        for (size_t size; (size = node->GetValue(array_key)->Size()) > e_max_node_elements;) {
            const size_t kept =
                size > e_kept_elements + e_max_node_elements ? size - e_max_node_elements : e_kept_elements;
            parent->GetValue("Kids")->Insert(kid + 1, SplitOff(*node, array_key, kept));
        }
        RenewLimits(*node, array_key);
        node = parent;
        array_key = "Kids";
    }
}

/// All that hold keys, in order.
std::vector<Obj*> ListLeaves(Obj& root, const char* leaf_key) {
    std::vector<Obj*> leaves, nodes = {&root};
    std::unordered_set<const Obj*> seen;
    while (!nodes.empty()) {
        Obj* const node = nodes.back();
        nodes.pop_back();
        if (!node->IsDict() || !seen.insert(Identity(node)).second)
            continue;
        if (const Obj* kids = node->FindArray("Kids"))
            nodes.insert(nodes.end(), kids->Elements().rbegin(), kids->Elements().rend());
        else if (const Obj* pairs = node->FindArray(leaf_key); pairs && pairs->Size() > 0)
            leaves.push_back(node);
    }
    return leaves;
}

/// Hangs up the leaves anew, each with its limits.
void RenewNodes(Obj& root, const char* leaf_key) {
    std::vector<Obj*> leaves = ListLeaves(root, leaf_key);
    for (Obj* leaf : leaves) {
        const std::span<Obj* const> pairs = leaf->GetValue(leaf_key)->Elements();
        const Obj *least = pairs.front(), *greatest = least;  // not all programs sort them
        for (size_t i = 2; i < pairs.size(); i += 2) {
            least = IsLess(*pairs[i], *least) ? pairs[i] : least;
            greatest = IsLess(*greatest, *pairs[i]) ? pairs[i] : greatest;
        }
        SetLimits(*leaf, *least, *greatest);
    }
    std::ranges::stable_sort(leaves, IsLess, [](const Obj* leaf) -> const Obj& { return *GetLimit(*leaf, 0); });

    std::vector<ObjPtr> kids;
    for (const Obj* leaf : leaves)
        kids.push_back(leaf->Clone());
    Obj* const new_kids = root.PutArray("Kids");
    for (ObjPtr& kid : kids)
        new_kids->PushBack(std::move(kid));
    std::vector<Step> path;
    RebalanceTree(&root, "Kids", path);
}

}  // namespace

void NTreePut(Obj* root, const Obj& key, ObjPtr value) {
    VNX_CHECK(root, "Operation on invalid object");
    VNX_CHECK(value, "Obj can't be NULL (0)");
    const char* const leaf_key = key.IsNumber() ? "Nums" : "Names";

    std::vector<Step> path;
    Obj* leaf = FindLeaf(root, key, leaf_key, path);
    if (!leaf) {
        RenewNodes(*root, leaf_key);
        path.clear();
        leaf = FindLeaf(root, key, leaf_key, path);
        VNX_CHECK(leaf, "NameTreeIterator is corrupt");  // it has names in the place of numbers, or numbers for names
    }
    PutInLeaf(*leaf->FindOrPutArray(leaf_key), key, std::move(value));
    for (const Step& step : path)
        ExtendLimits(*step.node, key);
    ExtendLimits(*leaf, key);
    RebalanceTree(leaf, leaf_key, path);
}

}  // namespace vnx::SDF
