/*
 * Keeps the clip as a stack of levels, of which only the last is narrowed and read. Push copies
 * it, and Pop drops the copy to bring the earlier state back. Every narrowing ends in Narrow,
 * which keeps the rectangle, the recorded box and the pixel box in step.
 */
#include "PDF/Render/PDFAGG/Geometry/ClipStack.h"

namespace vnx::PDF {

ClipStack::ClipStack(const CommonRect& base, bool recording) : m_recording(recording) {
    constexpr int e_far = 1 << 30;
    m_levels.push_back({base, base, RoundOut(base, {-e_far, -e_far, e_far, e_far}), nullptr});
}

void ClipStack::Push() { m_levels.push_back(m_levels.back()); }

void ClipStack::Pop() {
    if (m_levels.size() > 1)
        m_levels.pop_back();
}

bool ClipStack::IntersectRect(const CommonRect& rect) { return Narrow(rect.Normalized(), rect.Normalized()); }

bool ClipStack::IntersectPath(ScanConverter& shape, const CommonRect& device_box) {
    return IntersectCoverage(ClipMask::Of(shape, GetMask()), device_box);
}

bool ClipStack::IntersectCoverage(ClipMask coverage, const CommonRect& device_box) {
    // Copies made by Push share a mask by pointer, so a new one is made here and the levels below
    // keep theirs.
    m_levels.back().mask = std::make_shared<const ClipMask>(std::move(coverage));
    return Narrow(ToRect(GetMask()->GetBounds()), device_box);
}

bool ClipStack::Narrow(const CommonRect& rect, const CommonRect& recorded) {
    Level& top = m_levels.back();
    top.rect = Intersection(rect, top.rect);
    top.recorded = Intersection(recorded, top.recorded);
    top.pixels = RoundOut(top.rect, top.pixels);
    return m_recording || !IsEmpty();
}

}  // namespace vnx::PDF
