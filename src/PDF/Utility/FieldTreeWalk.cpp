#include "PDF/Utility/FieldTreeWalk.h"

#include "PDF/Utility/Entries.h"

namespace vnx::PDF {

using SDF::Obj;

FieldTreeWalk::FieldTreeWalk(Obj* fields) : m_stack{{fields, 0}}, m_entered{fields} {
    Settle();
}

FieldTreeWalk::FieldTreeWalk(std::vector<Level> path) : m_stack(std::move(path)) {
    for (const Level& level : m_stack)
        m_entered.insert(level.kids);
    Settle();
}

void FieldTreeWalk::Next() {
    if (m_stack.empty())
        return;
    ++m_stack.back().index;
    Settle();
}

/// Moves on to the first leaf at or after the present position.
void FieldTreeWalk::Settle() {
    mp_leaf = nullptr;
    while (!m_stack.empty()) {
        const auto siblings = ElementsOf(m_stack.back().kids);
        const size_t index = m_stack.back().index;
        if (index >= siblings.size()) {
            m_stack.pop_back();
        } else if (Obj* kids = siblings[index]->FindArray("Kids"); !ElementsOf(kids).empty()) {
            if (m_entered.insert(kids).second) {
                m_stack.push_back({kids, 0});
                continue;
            }
        } else if (siblings[index]->IsDict()) {
            mp_leaf = siblings[index];
            return;
        }
        if (!m_stack.empty())
            ++m_stack.back().index;
    }
}

UString FieldTreeWalk::GetName() const { return GetName(m_stack.size()); }

UString FieldTreeWalk::GetName(size_t depth) const {
    UString name;
    const char* separator = "";
    for (const Level& level : std::span(m_stack).first(depth))
        if (const Obj* partial_name = level.kids->GetAt(level.index)->FindString("T"))
            name += std::exchange(separator, ".") + partial_name->GetAsPDFText();
    return name;
}

UString FieldTreeWalk::FindNameOf(const Obj* node) {
    for (; mp_leaf; Next())
        for (size_t depth = 0; depth < m_stack.size(); ++depth)
            if (IsSameObj(m_stack[depth].kids->GetAt(m_stack[depth].index), node))
                return GetName(depth + 1);
    return {};
}

}  // namespace vnx::PDF
