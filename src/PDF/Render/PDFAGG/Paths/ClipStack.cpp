/*
 * Narrows the clip of the top level by rectangles, paths or ready coverage, and restores the
 * former one on Pop. Both kinds of path end in IntersectMask, which replaces the level's mask, and
 * all narrowing of the boxes goes through Narrow.
 */
#include "PDF/Render/PDFAGG/Paths/ClipStack.h"

#include "Common/Exception.h"

namespace vnx::PDF {
namespace {

/// Every level may have a mask of its own, as detailed as the first.
constexpr size_t e_max_held_bytes = 256 << 20;

}  // namespace

ClipStack::ClipStack(const CommonRect& base, bool recording) : m_recording(recording) {
    constexpr int e_far = 1 << 30;
    m_levels.push_back({base, base, RoundOut(base, {-e_far, -e_far, e_far, e_far}), nullptr});
}

// The copy shares the mask, which is never changed in place, so narrowing the new level leaves the
// one below as it was.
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
    return IntersectMask(std::make_shared<const ClipMask>(std::move(coverage)), device_box);
}

bool ClipStack::IsLastPath(const PathView& path, const Common::Matrix2D& mtx, ScanConverter::FillRule rule) const {
    // The remembered mask already includes the clip it was made within, so that must match too.
    // Comparing addresses is enough: `m_last.within` keeps the old mask alive, and no other can
    // take its address.
    return m_last.mask && m_last.within.mask.get() == GetMask() && m_last.within.rect == GetRect() &&
           m_last.mtx == mtx && m_last.rule == rule && std::ranges::equal(m_last.points, path.points) &&
           std::ranges::equal(m_last.operators, path.operators);
}

void ClipStack::RememberPath(const PathView& path, const Common::Matrix2D& mtx, ScanConverter::FillRule rule,
                             ScanConverter& shape) {
    m_last = {std::vector(path.operators.begin(), path.operators.end()),
              std::vector(path.points.begin(), path.points.end()),
              mtx,
              rule,
              m_levels.back(),
              std::make_shared<const ClipMask>(ClipMask::Of(shape, GetMask())),
              ToRect(shape.Rewind())};
}

bool ClipStack::IntersectMask(std::shared_ptr<const ClipMask> mask, const CommonRect& device_box) {
    const size_t held_below = m_levels.size() > 1 ? m_levels.end()[-2].held_bytes : 0;
    VNX_CHECK(held_below <= e_max_held_bytes, "Clips are nested too deeply");
    m_levels.back().held_bytes = held_below + mask->GetMemorySize();
    m_levels.back().mask = std::move(mask);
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
