#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <vector>

#include "PDF/Render/PDFAGG/Compositor/PixelStore.h"
#include "PDF/Render/PDFAGG/Compositor/SpotPlateSet.h"
#include "PDF/Render/PDFAGG/OutputComposition.h"

namespace vnx::PDF {

struct RenderJob;

/// The way from the engine to a caller's buffer, and the lock under which another thread may look at that buffer.
class RenderOutput {
public:
    /// While it lives, a part of a caller's buffer holds what the compositor needs: premultiplied colours, and 255
    /// minus the ink in place of CMYK.
    class DirectAccess {
    public:
        DirectAccess(RenderOutput& output, const PixelBuffer& target, const PixelBox& area, bool straight_alpha);
        DirectAccess(const DirectAccess&) = delete;
        ~DirectAccess();

    private:
        RenderOutput& m_output;
        PixelBuffer m_target;
        PixelBox m_area;
        bool m_straight_alpha;
    };

    /// A composition in progress gives way to whoever waits here. Named for `std::lock_guard`.
    void lock();
    void unlock() { m_mutex.unlock(); }

    /// Returns a transparent buffer, which is later published into the job's target.
    PixelBuffer BeginDrawing(const RenderJob& job, const RenderOptions& options);
    /// Null unless that drawing simulates overprint.
    SpotPlateSet* GetPlates() { return m_plates ? &*m_plates : nullptr; }

    /// For another thread: publishes what is there so far, without spot colours.
    void PublishProgress(bool straight_alpha);
    /// Ends the drawing. Unless it was cancelled it is published, and can be published again.
    void EndDrawing(const Composition& how);

    bool HasDrawingFor(const PixelBuffer& target) const { return m_is_complete && target == m_target; }
    void Publish(Composition how);

    void Release();

private:
    PixelBuffer BorrowTarget(const PixelBuffer& target);
    void PublishInPlace(const Composition& how);
    void RestoreBlankRows(int from, int to);

    std::mutex m_mutex;
    std::atomic<int> m_lock_requests = 0;

    PixelBuffer m_target;
    PixelStore m_own;
    std::optional<SpotPlateSet> m_plates;
    Background m_background;
    std::vector<uint8_t> m_target_alpha;  // as it was before the first progress was published
    std::vector<uint8_t> m_blank_row;     // while the target itself is drawn into: what its rows held
    bool m_is_drawing = false;
    bool m_is_complete = false;
};

}  // namespace vnx::PDF
