#pragma once

#include <vector>

#include "PDF/Render/PDFAGG/Shadings/ShadingColors.h"

namespace vnx::PDF {

/// The colours of an axial or radial shading at evenly spaced parameters, about one for each pixel along the gradient.
/// An entry is worked out when it is first looked up, so a gradient far longer than the page costs no more than others.
class ShadingColorTable {
public:
    ShadingColorTable(ShadingColors& colors, double length_in_pixels);

    /// The entries are 0 to this.
    int GetLast() const { return m_last; }

    /// Good until the next call.
    const uint8_t* Lookup(int entry) {
        const Slot& slot = m_slots[entry & m_slot_mask];
        if (slot.entry != entry) [[unlikely]]
            return Fill(entry);
        return slot.color.data();
    }

    /// What lies before the first and after the last entry: that entry where the shading is extended.
    const uint8_t* GetBefore() const { return m_before.data(); }
    const uint8_t* GetAfter() const { return m_after.data(); }

private:
    struct Slot {
        int entry = -1;
        SpanColor color;
    };

    const uint8_t* Fill(int entry);
    void Grow();

    ShadingColors& m_colors;
    double m_t0, m_dt;
    int m_last;
    std::vector<Slot> m_slots;
    int m_slot_mask;
    SpanColor m_before, m_after;
};

}  // namespace vnx::PDF
