#include "SDF/DictIterator.h"

#include "Common/Exception.h"
#include "SDF/Dict.h"

namespace vnx::SDF {

DictIterator::DictIterator(const Dict* dict, size_t index)
    : mp_dict(dict), mp_key(index < dict->m_slots.size() ? dict->m_slots[index].key : nullptr), m_last_index(index) {}

void DictIterator::Next() {
    if (mp_key)
        *this = DictIterator(mp_dict, GetIndex() + 1);
}

Obj* DictIterator::Key() const {
    VNX_CHECK(mp_key, "Dereferencing NULL DictIterator");
    return mp_key;
}

Obj* DictIterator::Value() const {
    VNX_CHECK(mp_key, "Dereferencing NULL DictIterator");
    const size_t index = GetIndex();
    VNX_CHECK(index < mp_dict->m_slots.size(), "Dereferencing NULL DictIterator");
    return mp_dict->m_slots[index].value;
}

size_t DictIterator::GetIndex() const {
    const auto& slots = mp_dict->m_slots;
    return m_last_index < slots.size() && slots[m_last_index].key == mp_key ? m_last_index : mp_dict->IndexOf(*mp_key);
}

}  // namespace vnx::SDF
