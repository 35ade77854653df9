#include "PDF/Forms/FieldNameIndex.h"

#include <algorithm>
#include <cstring>

#include "PDF/Utility/Entries.h"
#include "SDF/CacheInvalidator.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

constexpr size_t e_least_indexed_nodes = 32;

}  // namespace

FieldNameIndex::FieldNameIndex(SDF::DocImpl& doc) : m_doc(doc) {
    m_doc.GetCacheInvalidator().SetListener([this](const SDF::Indirect& record) { OnModified(record); });
}

FieldNameIndex::~FieldNameIndex() { m_doc.GetCacheInvalidator().SetListener(nullptr); }

/// A save may delete records, and new ones come to lie at their addresses.
void FieldNameIndex::BeforeReOpen() {
    m_places.clear();
    m_lists.clear();
}

std::span<Obj* const> FieldNameIndex::GetCandidates(const Obj* siblings, std::u16string_view partial_name) {
    const auto nodes = ElementsOf(siblings);
    if (nodes.size() < e_least_indexed_nodes || !nodes.front()->IsIndirect())
        return nodes;
    const List& list = siblings->GetDoc()->GetImpl().GetAttachment<FieldNameIndex>().Update(siblings);
    if (list.has_gaps)
        return nodes;
    const auto found = list.positions.find(std::u16string(partial_name));
    if (found == list.positions.end())
        return {};
    const size_t position = found->second;
    const bool is_still_there = position < nodes.size() && FindText(nodes[position], "T").View() == partial_name;
    return is_still_there ? nodes.subspan(position, 1) : nodes;
}

/// Only compares pointers for the nodes that it knows.
const FieldNameIndex::List& FieldNameIndex::Update(const Obj* siblings) {
    constexpr size_t block = 256;
    const auto nodes = siblings->Elements();
    List& list = m_lists[siblings];
    list.nodes.resize(nodes.size());
    for (size_t first = 0; first < nodes.size(); first += block) {
        const size_t end = std::min(first + block, nodes.size());
        if (std::memcmp(&nodes[first], &list.nodes[first], (end - first) * sizeof(Obj*)) == 0)
            continue;
        for (size_t i = first; i < end; ++i)
            if (list.nodes[i] != nodes[i])
                Enter(list, i, nodes[i]);
    }
    return list;
}

void FieldNameIndex::Enter(List& list, size_t position, const Obj* node) {
    OnModified(*node);  // where it stood before, it is no longer followed
    list.nodes[position] = node;
    const Obj* name = node->FindString("T");
    if (!name || name->IsIndirect() || !node->IsIndirect()) {
        list.has_gaps = true;
        return;
    }
    m_places[node] = {&list, position};
    size_t& lowest = list.positions.try_emplace(std::u16string(name->GetAsPDFText().View()), position).first->second;
    lowest = std::min(lowest, position);
}

void FieldNameIndex::OnModified(const Obj& record) {
    const auto found = m_places.find(&record);
    if (found == m_places.end())
        return;
    if (const auto [list, position] = found->second; position < list->nodes.size())
        list->nodes[position] = nullptr;
}

}  // namespace vnx::PDF
