#pragma once

#include <memory>
#include <vector>

#include "PDF/Render/PDFAGG/Geometry/ClipMask.h"

namespace vnx::PDF {

/// The clip in device pixels, in levels that follow the nesting of the content: always a rectangle and, once a
/// clipping path was not one, also a coverage mask.
class ClipStack {
public:
    /// One level, clipped to `base`. For the overlap analysis the stack is `recording`: it also keeps the plain
    /// intersection of the boxes it was given, and never answers that the clip is empty.
    explicit ClipStack(const CommonRect& base = {}, bool recording = false);

    void Push();
    /// The first level stays, whatever the content asks.
    void Pop();
    size_t GetDepth() const { return m_levels.size(); }

    /// These narrow the top level and return whether anything is left.
    bool IntersectRect(const CommonRect& rect);
    bool IntersectPath(ScanConverter& shape, const CommonRect& device_box);
    /// `coverage` was made within the present mask.
    bool IntersectCoverage(ClipMask coverage, const CommonRect& device_box);

    /// All zeros when the clip is empty.
    const CommonRect& GetRect() const { return m_levels.back().rect; }
    /// The pixels that the rectangle touches.
    const PixelBox& GetPixelBox() const { return m_levels.back().pixels; }
    /// Null while the clip is a rectangle.
    const ClipMask* GetMask() const { return m_levels.back().mask.get(); }
    const CommonRect& GetRecordedBox() const { return m_levels.back().recorded; }
    bool IsEmpty() const { return GetPixelBox().IsEmpty(); }

private:
    struct Level {
        CommonRect rect, recorded;
        PixelBox pixels;
        std::shared_ptr<const ClipMask> mask;
    };

    bool Narrow(const CommonRect& rect, const CommonRect& recorded);

    std::vector<Level> m_levels;
    bool m_recording;
};

}  // namespace vnx::PDF
