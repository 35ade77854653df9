#include "Common/SimpleEnumMapper.h"

#include <algorithm>
#include <stdexcept>

namespace vnx {

SimpleEnumMapper::SimpleEnumMapper(std::initializer_list<Entry> entries) : m_entries(entries) { Finalize(); }

void SimpleEnumMapper::Register(int value, const char* name) { m_entries.push_back({value, name}); }

void SimpleEnumMapper::Finalize() const {
    if (m_entries.empty())
        throw std::logic_error("EnumTypeRegistry not initialized.");
}

int SimpleEnumMapper::GetType(std::string_view name) const {
    Finalize();
    const auto entry = std::ranges::find(m_entries, name, &Entry::name);
    return entry != m_entries.end() ? entry->value : std::ranges::max(m_entries, {}, &Entry::value).value;
}

const char* SimpleEnumMapper::GetName(int value) const {
    Finalize();
    const auto entry = std::ranges::find(m_entries, value, &Entry::value);
    return entry != m_entries.end() ? entry->name : "Unknown";
}

}  // namespace vnx
