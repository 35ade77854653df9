#include "PDF/Forms/FieldNameIndex.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>

#include "Common/ScopeExit.h"
#include "PDF/Utility/Entries.h"
#include "SDF/CacheInvalidator.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

constexpr size_t e_least_indexed_nodes = 32, e_most_erased = 256;

/// What the lists go by: "Tel" for a node that is named "Tel." or "Tel.home".
std::u16string GetFirstPart(std::u16string_view name) { return std::u16string(name.substr(0, name.find(u'.'))); }

bool IsSound(const Obj* node, const Obj* parent) {
    const Obj* name = node->FindObj("T");
    return IsSameObj(node->FindObj("Parent"), parent) && (!name || name->IsString());
}

bool AreAllSound(const Obj* fields) {
    std::vector<const Obj*> pending;
    std::unordered_set<const Obj*> seen;
    const auto enter = [&](std::span<Obj* const> nodes, const Obj* parent) {
        for (const Obj* node : nodes) {
            if (!node->IsDict() || !seen.insert(SDF::Identity(node)).second)
                continue;
            if (!IsSound(node, parent))
                return false;
            pending.push_back(node);
        }
        return true;
    };
    bool are_sound = enter(ElementsOf(fields), nullptr);
    while (are_sound && !pending.empty()) {
        const Obj* node = pending.back();
        pending.pop_back();
        are_sound = enter(FindElements(node, "Kids"), node);
    }
    return are_sound;
}

}  // namespace

FieldNameIndex::FieldNameIndex(SDF::DocImpl& doc) : m_doc(doc) {
    m_doc.GetCacheInvalidator().SetListener(this, [this](const SDF::Indirect& record) {
        Forget(record);
        const auto [first, last] = m_lists_by_holder.equal_range(&record);
        std::for_each(first, last, [](const auto& entry) { ++entry.second->change_count; });
    });
}

FieldNameIndex::~FieldNameIndex() { m_doc.GetCacheInvalidator().SetListener(this, nullptr); }

/// A save may delete records, and new ones come to lie at their addresses.
void FieldNameIndex::BeforeReOpen() {
    m_places.clear();
    m_lists_by_holder.clear();
    m_lists.clear();
    m_is_sound_tree.reset();
}

bool FieldNameIndex::IsSoundTree(const Obj* fields) {
    if (!fields)
        return true;
    auto& index = fields->GetDoc()->GetImpl().GetAttachment<FieldNameIndex>();
    const std::lock_guard lock(index.m_mutex);
    if (!index.m_is_sound_tree)
        index.m_is_sound_tree = AreAllSound(fields);
    return *index.m_is_sound_tree;
}

std::span<Obj* const> FieldNameIndex::GetCandidates(const Obj* siblings, std::u16string_view name) {
    const auto nodes = ElementsOf(siblings);
    if (nodes.size() < e_least_indexed_nodes || !nodes.front()->IsIndirect())
        return nodes;
    auto& index = siblings->GetDoc()->GetImpl().GetAttachment<FieldNameIndex>();
    const std::lock_guard lock(index.m_mutex);
    const List& list = index.Update(siblings);
    if (list.has_gaps)
        return nodes;
    const auto found = list.positions.find(GetFirstPart(name));
    if (found == list.positions.end())
        return {};
    const size_t first = found->second.first - std::min(found->second.first, list.erased_count);
    const size_t end = std::min(found->second.second + 1, nodes.size());
    return first < end ? nodes.subspan(first, end - first) : nodes.first(0);
}

const FieldNameIndex::List& FieldNameIndex::Update(const Obj* siblings) {
    const auto nodes = siblings->Elements();
    const auto [entry, is_new] = m_lists.try_emplace(siblings);
    List& list = entry->second;
    Common::ScopeExit forget([this] { BeforeReOpen(); });  // what a file that can't be read leaves half entered
    if (is_new)
        m_lists_by_holder.emplace(siblings->GetIndirect(), &list);
    if (is_new || !UpdateByChanges(list, nodes))
        Compare(list, nodes);
    list.change_count = 0;
    list.last_node = nodes.back();
    forget.Dismiss();
    return list;
}

/// False if more has happened than that nodes have changed, or one has come at the end.
bool FieldNameIndex::UpdateByChanges(List& list, std::span<Obj* const> nodes) {
    const size_t known = list.nodes.size();
    const bool has_grown =
        list.change_count == 1 && nodes.size() == known + 1 && known > 0 && nodes[known - 1] == list.last_node;
    if (!has_grown && (list.change_count > 0 || nodes.size() != known))
        return false;
    list.nodes.resize(nodes.size());
    if (has_grown)
        Enter(list, known, nodes[known]);
    for (const size_t i : std::exchange(list.changed_positions, {}))
        if (list.nodes[i] != nodes[i])
            Enter(list, i, nodes[i]);
    return true;
}

/// Only compares pointers for the nodes that it knows.
void FieldNameIndex::Compare(List& list, std::span<Obj* const> nodes) {
    constexpr size_t block = 256;
    if (nodes.size() + 1 == list.nodes.size() && ++list.erased_count <= e_most_erased)
        list.nodes.erase(std::ranges::mismatch(list.nodes, nodes).in1);  // the others stay known
    else if (list.erased_count > e_most_erased)
        list = {};
    list.nodes.resize(nodes.size());
    for (size_t first = 0; first < nodes.size(); first += block) {
        const size_t end = std::min(first + block, nodes.size());
        if (std::memcmp(&nodes[first], &list.nodes[first], (end - first) * sizeof(Obj*)) == 0)
            continue;
        for (size_t i = first; i < end; ++i)
            if (list.nodes[i] != nodes[i])
                Enter(list, i, nodes[i]);
    }
    list.changed_positions.clear();
}

void FieldNameIndex::Enter(List& list, size_t position, const Obj* node) {
    const std::optional<Place> before = Forget(*node);
    list.nodes[position] = node;
    const Obj* name = node->FindString("T");
    if (!name || name->IsIndirect() || !node->IsIndirect()) {
        list.has_gaps = true;
        return;
    }
    m_places[node] = {&list, position};

    auto& [first, last] =
        list.positions.try_emplace(GetFirstPart(name->GetAsPDFText().View()), position, position).first->second;
    const bool has_moved = before && before->list == &list && first == last && first == before->position;
    first = has_moved ? position : std::min(first, position);
    last = has_moved ? position : std::max(last, position);
}

/// Returns where the node was followed until now.
std::optional<FieldNameIndex::Place> FieldNameIndex::Forget(const Obj& node) {
    const auto found = m_places.find(&node);
    if (found == m_places.end())
        return std::nullopt;
    const auto [list, entered_at] = found->second;
    const size_t first = entered_at - std::min(entered_at, list->erased_count);
    for (size_t i = std::min(entered_at + 1, list->nodes.size()); i > first; --i)
        if (const Obj*& followed = list->nodes[i - 1]; followed == &node) {
            followed = nullptr;
            list->changed_positions.push_back(i - 1);
            return Place{list, i - 1};
        }
    return std::nullopt;
}

}  // namespace vnx::PDF
