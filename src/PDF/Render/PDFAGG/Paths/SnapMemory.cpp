#include "PDF/Render/PDFAGG/Paths/SnapMemory.h"

#include <utility>

namespace vnx::PDF {
namespace {

constexpr int32_t e_empty = -1;
constexpr int e_generation = 2047;
constexpr int e_first_slot_bits = 7;

}  // namespace

void SnapMemory::Table::Clear() {
    m_slots.clear();
    m_count = 0;
}

/// The slot that holds the key, or the empty one where it belongs.
size_t SnapMemory::Table::FindSlot(int32_t key) const {
    // Snapped coordinates are multiples of 512: mix them, or they crowd into a few slots.
    size_t slot = (static_cast<uint32_t>(key) * 0x9E3779B1u) >> 16;
    for (;; ++slot) {
        slot &= m_slots.size() - 1;
        if (m_slots[slot].key == key || m_slots[slot].key == e_empty)
            return slot;
    }
}

std::optional<int32_t> SnapMemory::Table::Find(int32_t key) const {
    if (m_count == 0)
        return std::nullopt;
    const Slot& slot = m_slots[FindSlot(key)];
    return slot.key == e_empty ? std::nullopt : std::optional(slot.value);
}

void SnapMemory::Table::Insert(int32_t key, int32_t value) {
    if (2 * static_cast<size_t>(m_count) >= m_slots.size()) {
        const size_t size = m_slots.empty() ? 1 << e_first_slot_bits : 2 * m_slots.size();
        for (const Slot& slot : std::exchange(m_slots, std::vector<Slot>(size, {e_empty, 0})))
            m_slots[FindSlot(slot.key)] = slot;
    }
    m_slots[FindSlot(key)] = {key, value};
    ++m_count;
}

void SnapMemory::Clear() {
    m_current.Clear();
    m_next.Clear();
}

std::optional<int32_t> SnapMemory::Find(int32_t coordinate) const { return m_current.Find(coordinate); }

void SnapMemory::Store(int32_t coordinate, int32_t snapped) {
    m_current.Insert(coordinate, snapped);
    m_next.Insert(coordinate, snapped);
    if (m_next.GetCount() == e_generation) {
        std::swap(m_current, m_next);
        m_next.Clear();
    }
}

}  // namespace vnx::PDF
