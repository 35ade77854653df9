#pragma once

#include <algorithm>
#include <array>
#include <iterator>
#include <unordered_set>

#include "SDF/Obj.h"

namespace vnx::PDF {

/// A dictionary and those above it, nearest first: `for (Obj* node : Ancestry(page))`.
/// It ends where a link is missing, leads to no dictionary, or leads back to one met before.
class Ancestry {
public:
    explicit Ancestry(SDF::Obj* node, SDF::DictKey link = "Parent")
        : mp_node(node && node->IsDict() ? node : nullptr), m_link(link) {}

    Ancestry begin() const { return *this; }
    std::default_sentinel_t end() const { return {}; }
    bool operator==(std::default_sentinel_t) const { return !mp_node; }
    SDF::Obj* operator*() const { return mp_node; }

    void operator++() {
        SDF::Obj* parent = mp_node->FindDict(m_link);
        if (parent)
            Remember(SDF::Identity(mp_node));
        mp_node = parent && !WasMet(SDF::Identity(parent)) ? parent : nullptr;
    }

private:
    void Remember(const SDF::Obj* node) {
        if (m_near_count < m_near.size())
            m_near[m_near_count++] = node;
        else
            m_far.insert(node);
    }

    bool WasMet(const SDF::Obj* node) const { return std::ranges::count(m_near, node) > 0 || m_far.contains(node); }

    SDF::Obj* mp_node;
    SDF::DictKey m_link;
    std::array<const SDF::Obj*, 8> m_near{};  // the first nodes met: most walks need no memory beyond
    size_t m_near_count = 0;
    std::unordered_set<const SDF::Obj*> m_far;
};

/// The value of `key` in `node` or else in the nearest dictionary above it; null when none has it.
inline SDF::Obj* FindInherited(SDF::Obj* node, SDF::DictKey key, SDF::DictKey link = "Parent") {
    for (SDF::Obj* holder : Ancestry(node, link))
        if (SDF::Obj* value = holder->FindObj(key))
            return value;
    return nullptr;
}

}  // namespace vnx::PDF
