#include "PDF/Render/PDFAGG/Compositor/OverlapAnalysis.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "Common/Exception.h"

namespace vnx::PDF {
namespace {

constexpr int e_least_clear_mask = 200;
constexpr int e_least_hiding_alpha = 51;

}  // namespace

OverlapAnalysis::OverlapAnalysis(const PixelBox& box, const AnalysisSettings& settings)
    : m_box(box), m_settings(settings), m_owners(box.Area()) {}

void OverlapAnalysis::Owners::MakeRoomFor(uint32_t id) {
    if (id < e_none || !m_wide.empty())
        return;
    m_wide.reserve(m_short.size());
    std::ranges::transform(m_short, std::back_inserter(m_wide), Widen);
    m_short = {};
}

void OverlapAnalysis::IncrementZId() {
    m_last_below = e_no_element;
    m_z_id = m_settings.get_element_id ? m_settings.get_element_id() : m_z_id + 1;
    if (m_z_id == e_no_element)
        return;
    m_owners.MakeRoomFor(m_z_id);
    VNX_CHECK(m_z_id < MaxZElements(), "Document has too many elements for flattener");
    if (!HasElement()) {
        m_states.resize(m_z_id + 1);
        m_counts.resize(m_z_id + 1);
    }
}

void OverlapAnalysis::SetState(State state) {
    if (HasElement())
        m_states[m_z_id] = state;
}

void OverlapAnalysis::MarkElement(State reason) {
    if (HasElement() && m_states[m_z_id] >= 0)
        Mark(m_z_id, reason);
}

void OverlapAnalysis::Mark(uint32_t id, State reason) {
    m_states[id] = reason;
    std::vector<uint32_t> pending{id};
    while (!pending.empty()) {
        const auto entry = m_tracked_below.extract(pending.back());
        pending.pop_back();
        if (!entry)
            continue;
        for (const uint32_t below : entry.mapped()) {
            if (m_states[below] >= 0) {
                m_states[below] = e_below_marked;
                pending.push_back(below);
            }
        }
    }
}

void OverlapAnalysis::NotePixel(int x, int y, const PaintedPixel& paint) {
    const size_t pixel = m_box.IndexOf(x, y);
    const uint32_t below = m_owners.Get(pixel);
    m_owners.Set(pixel, m_z_id);

    if (!HasElement() || m_states[m_z_id] == e_untracked) {
        if (paint.alpha >= e_least_hiding_alpha && paint.cover >= e_least_hiding_alpha)
            NoteCovered(below, e_covered);
    } else if (paint.mask < e_least_clear_mask) {
        NoteTrackedPixel(below, e_masked);
    } else {
        NoteTrackedPixel(below, paint.overprints || (paint.blends && IsTracked()) ? e_blended : e_tracked);
    }
}

void OverlapAnalysis::NoteTrackedPixel(uint32_t below, State reason) {
    if (below != m_z_id) {
        ++m_counts[m_z_id].painted;
        if (IsTracked(below) && !IsTracked())
            Mark(below, e_below_marked);
        else if (IsTracked(below) && std::exchange(m_last_below, below) != below)
            m_tracked_below[m_z_id].insert(below);
    }
    if (reason != e_tracked) {
        MarkElement(reason);
        NoteCovered(below, reason);
    }
}

void OverlapAnalysis::NoteCovered(uint32_t id, State reason) {
    if (!IsTracked(id))
        return;
    const double covered = ++m_counts[id].covered;
    if (covered > m_settings.covered_count_threshold ||
        covered > m_settings.covered_ratio_threshold * m_counts[id].painted)
        Mark(id, reason);
}

uint32_t OverlapAnalysis::GetElementId(int x, int y) const {
    return m_box.Contains(x, y) ? m_owners.Get(m_box.IndexOf(x, y)) : e_no_element;
}

}  // namespace vnx::PDF
