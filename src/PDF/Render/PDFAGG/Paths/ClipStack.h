#pragma once

#include <memory>
#include <vector>

#include "PDF/Render/PDFAGG/Paths/ClipMask.h"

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

    /// `IntersectPath` for a path that `add_outline(shape)` scan-converts only if it isn't the last one over again:
    /// many producers repeat a clip for each thing that they paint.
    template <class AddOutline>
    bool IntersectPath(const PathView& path, const Common::Matrix2D& mtx, ScanConverter::FillRule rule,
                       ScanConverter& shape, AddOutline add_outline) {
        if (!IsLastPath(path, mtx, rule)) {
            shape.Reset(GetRect(), rule);
            add_outline(shape);
            if (path.points.size() > e_most_remembered_coordinates)
                return IntersectPath(shape, ToRect(shape.Rewind()));
            RememberPath(path, mtx, rule, shape);
        }
        return IntersectMask(m_last.mask, m_last.box);
    }

    /// All zeros when the clip is empty.
    const CommonRect& GetRect() const { return m_levels.back().rect; }
    /// The pixels that the rectangle touches.
    const PixelBox& GetPixelBox() const { return m_levels.back().pixels; }
    /// Null while the clip is a rectangle.
    const ClipMask* GetMask() const { return m_levels.back().mask.get(); }
    const CommonRect& GetRecordedBox() const { return m_levels.back().recorded; }
    bool IsEmpty() const { return GetPixelBox().IsEmpty(); }

private:
    enum { e_most_remembered_coordinates = 1 << 18 };

    struct Level {
        CommonRect rect, recorded;
        PixelBox pixels;
        std::shared_ptr<const ClipMask> mask;
        size_t held_bytes = 0;  // by the masks of this level and those below
    };

    struct LastPath {
        std::vector<uint8_t> operators;
        std::vector<double> points;
        Common::Matrix2D mtx;
        ScanConverter::FillRule rule = ScanConverter::e_non_zero;
        Level within;
        std::shared_ptr<const ClipMask> mask;
        CommonRect box;
    };

    bool IsLastPath(const PathView& path, const Common::Matrix2D& mtx, ScanConverter::FillRule rule) const;
    void RememberPath(const PathView& path, const Common::Matrix2D& mtx, ScanConverter::FillRule rule,
                      ScanConverter& shape);
    bool IntersectMask(std::shared_ptr<const ClipMask> mask, const CommonRect& device_box);
    bool Narrow(const CommonRect& rect, const CommonRect& recorded);

    std::vector<Level> m_levels;
    LastPath m_last;
    bool m_recording;
};

}  // namespace vnx::PDF
