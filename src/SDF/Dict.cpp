#include "SDF/Dict.h"

#include <algorithm>
#include <utility>

#include "SDF/DocImpl.h"

namespace vnx::SDF {
namespace {

/// A prefix whose last byte is 0 is the whole text.
bool IsWholeText(uint64_t prefix) { return (prefix & 0xFF) == 0; }

bool CountsAsMissing(const Obj& value) {
    if (!value.IsIndirect())
        return value.IsNull();
    const Indirect& record = *value.GetIndirect();
    if (record.GetState() == Indirect::e_free)
        return record.GetObjNum() != 0;
    // What lies in an object stream can't be looked at before the password is known.
    if (record.GetState() == Indirect::e_compressed && record.GetDocImpl().IsLocked())
        return false;
    return record.IsNull();
}

}  // namespace

bool Dict::Slot::IsBefore(const DictKey& other) const {
    if (prefix != other.GetPrefix())
        return prefix < other.GetPrefix();
    return !IsWholeText(prefix) && key->GetText() < other.GetText();
}

bool Dict::Slot::Has(const DictKey& other) const {
    return prefix == other.GetPrefix() && (IsWholeText(prefix) || key->GetText() == other.GetText());
}

Dict::Dict(const Dict& other) : Dict() {
    m_slots.reserve(other.m_slots.size());
    for (const Slot& slot : other.m_slots)
        AppendEntry(Name::MakeKey(slot.key->GetText()), slot.value->Clone());
}

Dict::~Dict() {
    for (const Slot& slot : m_slots) {
        delete slot.key;
        delete slot.value;
    }
}

size_t Dict::LowerBound(const DictKey& key) const {
    return std::ranges::partition_point(m_slots, [&](const Slot& slot) { return slot.IsBefore(key); }) -
           m_slots.begin();
}

size_t Dict::IndexOf(const DictKey& key) const {
    const size_t index = LowerBound(key);
    return index < m_slots.size() && m_slots[index].Has(key) ? index : m_slots.size();
}

size_t Dict::IndexOf(const DictIterator& pos) const {
    VNX_CHECK(!pos.HasNext() || pos.mp_dict == this, "The iterator belongs to another dictionary");
    return pos.HasNext() ? pos.GetIndex() : m_slots.size();
}

size_t Dict::IndexOfValue(const DictKey& key) const {
    const size_t index = IndexOf(key);
    return index < m_slots.size() && !CountsAsMissing(*m_slots[index].value) ? index : m_slots.size();
}

Obj* Dict::PutEntry(const DictKey& key, ObjPtr value) {
    VNX_CHECK(value, "The value can't be NULL (0)");
    Admit(*value);

    Obj* const stored = value.get();
    auto key_copy = Name::MakeKey(key.GetText());
    const DictKey own_key(*key_copy);  // ends at a NUL, unlike `key`
    const size_t index = LowerBound(own_key);
    if (index < m_slots.size() && m_slots[index].Has(own_key)) {
        if (m_slots[index].value == stored)
            return value.release();
        DocImpl::Drop(*this, ObjPtr(std::exchange(m_slots[index].value, value.release())));
    } else {
        m_slots.insert(m_slots.begin() + index, {own_key.GetPrefix(), key_copy.get(), stored});
        key_copy.release()->SetOwner(mp_owner);
        value.release();
    }
    NotifyModified(true, stored);
    return stored;
}

void Dict::ReplaceEntry(size_t index, ObjPtr value) {
    VNX_CHECK(value, "The value can't be NULL (0)");
    VNX_CHECK(index < m_slots.size(), "Dereferencing NULL DictIterator");
    Admit(*value, "Objects can't belong to different documents");
    DocImpl::Drop(*this, ObjPtr(std::exchange(m_slots[index].value, value.release())));
    NotifyModified(true, m_slots[index].value);
}

ObjPtr Dict::TakeEntry(size_t index) {
    if (index >= m_slots.size())
        return nullptr;
    ObjPtr value(m_slots[index].value);
    DocImpl::Drop(*this, ObjPtr(m_slots[index].key));
    m_slots.erase(m_slots.begin() + index);
    if (mp_owner)
        value->SetOwner(nullptr);
    NotifyModified(true);
    return value;
}

DictIterator Dict::RenameEntry(size_t index, const DictKey& new_key) {
    const Name name(new_key.GetText());  // the text may lie in the key that goes
    if (index >= m_slots.size() || IndexOf(name) < m_slots.size())
        return {};
    PutEntry(name, TakeEntry(index));
    return PositionOf(IndexOf(name));
}

void Dict::AppendEntry(std::unique_ptr<Name> key, ObjPtr value) {
    m_slots.push_back({DictKey(key->GetText()).GetPrefix(), key.get(), value.get()});
    key.release();
    value.release();
}

void Dict::SortEntries() {
    const auto is_before = [](const Slot& a, const Slot& b) {
        return a.prefix != b.prefix ? a.prefix < b.prefix : a.key->GetText() < b.key->GetText();
    };
    constexpr size_t e_few = 32;  // std::stable_sort allocates
    if (m_slots.size() > e_few) {
        std::ranges::stable_sort(m_slots, is_before);
    } else {
        for (size_t i = 1; i < m_slots.size(); ++i)
            for (size_t j = i; j > 0 && is_before(m_slots[j], m_slots[j - 1]); --j)
                std::swap(m_slots[j], m_slots[j - 1]);
    }

    size_t kept = 0;
    for (size_t i = 0; i < m_slots.size(); ++i) {
        if (i + 1 == m_slots.size() || is_before(m_slots[i], m_slots[i + 1])) {
            m_slots[kept++] = m_slots[i];
        } else {
            delete m_slots[i].key;
            delete m_slots[i].value;
        }
    }
    m_slots.resize(kept);
}

}  // namespace vnx::SDF
