#include "SDF/XRefTable.h"

#include <algorithm>

#include "Common/Allocators.h"
#include "Common/Exception.h"
#include "Common/Limits.h"

namespace vnx::SDF {

Indirect* XRefTable::At(uint64_t obj_num) const {
    if (obj_num < m_main.size())
        return m_main[obj_num];
    const std::lock_guard lock(m_pending_mutex);
    return obj_num - m_main.size() < m_pending.size() ? m_pending[obj_num - m_main.size()] : nullptr;
}

bool XRefTable::IsModified() const {
    const auto is_modified = [](const Indirect* record) { return record && record->m_is_modified; };
    const std::lock_guard lock(m_pending_mutex);
    return std::ranges::any_of(m_main, is_modified) || std::ranges::any_of(m_pending, is_modified);
}

Indirect& XRefTable::FindOrCreate(uint64_t obj_num, const Indirect::Location& location) {
    VNX_CHECK(obj_num <= Common::Limits::e_max_obj_num, "Bad obj num");
    Resize(obj_num + 1);
    Indirect*& slot = m_main[obj_num];
    if (!slot)
        slot = &m_storage.emplace_back(m_doc, static_cast<uint32_t>(obj_num), location);
    return *slot;
}

Indirect& XRefTable::Append(const Indirect::Location& location) {
    MergePending();
    return FindOrCreate(m_main.size(), location);
}

void XRefTable::Resize(size_t count) {
    MergePending();
    if (count > m_main.capacity()) {
        m_main.reserve(std::max(count, 2 * m_main.capacity()));
        PreferHugePages(m_main.data() + m_main.size(), (count - m_main.size()) * sizeof(Indirect*));
    }
    if (count > m_main.size())
        m_main.resize(count);
}

void XRefTable::Renumber(std::span<const uint32_t> numbers, size_t size) {
    std::vector<Indirect*> renumbered(size);
    renumbered[0] = m_main[0];
    for (Indirect* record : std::span(m_main).subspan(1)) {
        if (!record)
            continue;
        record->m_obj_num = numbers[record->m_obj_num];
        if (record->m_obj_num == 0) {
            record->SetObj(nullptr);
            record->SetLocation({});
        } else {
            renumbered[record->m_obj_num] = record;
        }
    }
    m_main = std::move(renumbered);
}

void XRefTable::SwapSlots(uint32_t obj_num1, uint32_t obj_num2) {
    MergePending();
    VNX_CHECK(obj_num1 < m_main.size() && obj_num2 < m_main.size(), "Bad obj num");
    std::swap(m_main[obj_num1], m_main[obj_num2]);
    for (const uint32_t obj_num : {obj_num1, obj_num2})
        if (m_main[obj_num])
            m_main[obj_num]->m_obj_num = obj_num;
}

void XRefTable::MergePending() {
    if (m_pending.empty())
        return;
    m_main.insert(m_main.end(), m_pending.begin(), m_pending.end());
    m_pending.clear();
}

void XRefTable::Clear() {
    // Objects first: deleting one looks at the records that it refers to.
    for (Indirect& record : m_storage)
        delete record.mp_obj.load(std::memory_order_relaxed);
    m_main.clear();
    m_pending.clear();
    m_storage.clear();
}

Indirect& XRefTable::Publish(Indirect*& published, Indirect::State state, ObjPtr (*make)()) {
    const std::lock_guard lock(m_pending_mutex);
    if (!published || !published->IsLoaded()) {
        const auto obj_num = static_cast<uint32_t>(m_main.size() + m_pending.size());
        Indirect& record = m_storage.emplace_back(m_doc, obj_num, Indirect::Location{state});
        record.SetObj(make());
        published = m_pending.emplace_back(&record);
    }
    return *published;
}

}  // namespace vnx::SDF
