#include "SDF/NTreeNode.h"

#include "Common/Exception.h"

namespace vnx::SDF {
namespace {

bool IsSameKind(const Obj& key1, const Obj& key2) { return key1.GetType() == key2.GetType(); }

/// Limits that are missing or malformed exclude nothing.
bool IsOutsideLimits(const Obj& node, const Obj& key) {
    const Obj* limits = node.FindArray("Limits");
    if (!limits || limits->Size() < 2)
        return false;
    const Obj& least = *limits->GetAt(0);
    const Obj& greatest = *limits->GetAt(1);
    return IsSameKind(key, least) && IsSameKind(key, greatest) &&
           (NTreeNode::CompareKeys(key, least) < 0 || NTreeNode::CompareKeys(greatest, key) < 0);
}

}  // namespace

NTreeNode NTreeNode::Find(Obj* root, const char* leaf_key, const Obj* key) {
    VNX_CHECK(root, "Operation on invalid object");
    NTreeNode position;
    position.mp_leaf_key = leaf_key;
    position.Enter(root, key);
    position.Settle(key);
    return position;
}

int NTreeNode::CompareKeys(const Obj& key1, const Obj& key2) {
    if (key1.IsNumber())
        return (key1.GetNumber() > key2.GetNumber()) - (key1.GetNumber() < key2.GetNumber());
    return key1.GetStringView().compare(key2.GetStringView());
}

void NTreeNode::Increment() {
    if (!HasNext())
        return;
    m_levels.back().pos += 2;
    Settle(nullptr);
}

Obj* NTreeNode::Key() const { return GetPairElement(0); }

Obj* NTreeNode::Value() const { return GetPairElement(1); }

void NTreeNode::SetValue(ObjPtr value) {
    GetPairElement(1);
    m_levels.back().array->Replace(m_levels.back().pos + 1, std::move(value));
}

void NTreeNode::Erase() {
    if (!HasNext())
        return;
    GetPairElement(1);
    m_levels.back().array->EraseAt(m_levels.back().pos, 2);
    *this = {};
}

/// Opens a level for the node, unless it was met before or can't hold the key. Tells whether it did.
bool NTreeNode::Enter(Obj* node, const Obj* key) {
    if ((key && IsOutsideLimits(*node, *key)) || !m_visited.insert(Identity(node)).second)
        return false;
    if (Obj* kids = node->FindArray("Kids")) {
        m_levels.push_back({kids, 0, false});
        return true;
    }
    Obj* pairs = node->FindArray(mp_leaf_key);
    if (!pairs)
        return false;
    VNX_CHECK(pairs->Size() % 2 == 0, "The size of Names array in the NameTree is not an even number");
    m_levels.push_back({pairs, 0, true});
    return true;
}

/// Finds a key that stands where it belongs in this leaf. Some programs don't sort: a failure says nothing.
bool NTreeNode::JumpTo(const Obj& key) {
    Level& leaf = m_levels.back();
    size_t first = 0, end = leaf.array->Size() / 2;
    while (first < end) {
        const size_t middle = first + (end - first) / 2;
        const Obj& other = *leaf.array->GetAt(2 * middle);
        if (!IsSameKind(key, other))
            return false;
        if (CompareKeys(other, key) < 0)
            first = middle + 1;
        else
            end = middle;
    }
    if (2 * first == leaf.array->Size() || CompareKeys(key, *leaf.array->GetAt(2 * first)) != 0 ||
        leaf.array->GetAt(2 * first + 1)->IsNull())
        return false;
    leaf.pos = 2 * first;
    return true;
}

/// Moves on until it stands at a pair, one with that key if one is given, or at the end.
void NTreeNode::Settle(const Obj* key) {
    while (!m_levels.empty()) {
        Level& level = m_levels.back();
        if (level.pos >= level.array->Size()) {
            m_levels.pop_back();
            if (!m_levels.empty())
                ++m_levels.back().pos;
        } else if (!level.is_leaf) {
            if (!Enter(level.array->GetAt(level.pos), key))
                ++level.pos;
        } else if (key && level.pos == 0 && JumpTo(*key)) {
            return;
        } else if (!key || (IsSameKind(*key, *Key()) && CompareKeys(*key, *Key()) == 0 && !Value()->IsNull())) {
            return;
        } else {
            level.pos += 2;
        }
    }
}

Obj* NTreeNode::GetPairElement(size_t offset) const {
    VNX_CHECK(HasNext(), "Dereferencing NULL NameTreeIterator");
    const Level& leaf = m_levels.back();
    VNX_CHECK(leaf.pos + 1 < leaf.array->Size(), std::string_view(mp_leaf_key) == "Nums"
                                                     ? "NumberTreeIterator is corrupt"
                                                     : "NameTreeIterator is corrupt");
    return leaf.array->GetAt(leaf.pos + offset);
}

}  // namespace vnx::SDF
