#include "PDF/Render/PDFAGG/Shadings/ShadingColorTable.h"

#include <algorithm>
#include <bit>

#include "Common/Numeric.h"

namespace vnx::PDF {

namespace {

constexpr int e_min_intervals = 50;
constexpr int e_max_intervals = 2'097'151;
/// More than a page has pixels across; beyond it, entries share their slots.
constexpr unsigned e_max_slots = 1 << 14;

}  // namespace

ShadingColorTable::ShadingColorTable(ShadingColors& colors, double length_in_pixels)
    : m_colors(colors),
      m_t0(colors.GetShading().GetParamStart()),
      m_dt(colors.GetShading().GetParamEnd() - m_t0),
      m_last(std::clamp(Common::SaturateCast<int>(length_in_pixels), e_min_intervals, e_max_intervals)),
      m_slots(std::min(std::bit_ceil(m_last + 1u), e_max_slots)),
      m_slot_mask(static_cast<int>(m_slots.size()) - 1),
      m_before(colors.GetShading().IsExtendStart() ? colors.AtParameter(m_t0) : colors.GetOutside()),
      m_after(colors.GetShading().IsExtendEnd() ? colors.AtParameter(m_t0 + m_dt) : colors.GetOutside()) {}

void ShadingColorTable::Fill(Slot& slot, int entry) {
    slot = {entry, m_colors.AtParameter(m_t0 + entry * m_dt / m_last)};
}

}  // namespace vnx::PDF
