#include "PDF/Render/PDFAGG/Shadings/ShadingColorTable.h"

#include <algorithm>
#include <utility>

#include "Common/Numeric.h"

namespace vnx::PDF {

namespace {

constexpr int e_min_intervals = 50;
constexpr int e_max_intervals = 2'097'151;
/// Many fills are tiny, and would spend most of their time clearing a large table.
constexpr size_t e_first_slots = 64;
/// More than a page has pixels across; beyond it, entries share their slots.
constexpr size_t e_max_slots = 1 << 14;

}  // namespace

ShadingColorTable::ShadingColorTable(ShadingColors& colors, double length_in_pixels)
    : m_colors(colors),
      m_t0(colors.GetShading().GetParamStart()),
      m_dt(colors.GetShading().GetParamEnd() - m_t0),
      m_last(std::clamp(Common::SaturateCast<int>(length_in_pixels), e_min_intervals, e_max_intervals)),
      m_slots(e_first_slots),
      m_slot_mask(e_first_slots - 1),
      m_before(colors.GetShading().IsExtendStart() ? colors.AtParameter(m_t0) : colors.GetOutside()),
      m_after(colors.GetShading().IsExtendEnd() ? colors.AtParameter(m_t0 + m_dt) : colors.GetOutside()) {}

const uint8_t* ShadingColorTable::Fill(int entry) {
    if (m_slots[entry & m_slot_mask].entry >= 0 && m_slots.size() < e_max_slots)
        Grow();
    Slot& slot = m_slots[entry & m_slot_mask];
    slot = {entry, m_colors.AtParameter(m_t0 + entry * m_dt / m_last)};
    return slot.color.data();
}

void ShadingColorTable::Grow() {
    const std::vector<Slot> old_slots = std::exchange(m_slots, std::vector<Slot>(2 * m_slots.size()));
    m_slot_mask = static_cast<int>(m_slots.size()) - 1;
    for (const Slot& slot : old_slots)
        if (slot.entry >= 0)
            m_slots[slot.entry & m_slot_mask] = slot;
}

}  // namespace vnx::PDF
