#pragma once

#include "PDF/Geometry/DashPattern.h"
#include "PDF/Render/PDFAGG/Paths/ScanConverter.h"

namespace vnx::PDF {

class LineOutliner;

/// The pen of a stroke, in the units of its path.
struct StrokeStyle {
    /// The values are those of the graphics state.
    enum Cap { e_butt_cap, e_round_cap, e_square_cap };
    enum Join { e_miter_join, e_round_join, e_bevel_join };

    double width = 1;
    Cap cap = e_butt_cap;
    Join join = e_miter_join;
    double miter_limit = 4;
    DashPattern dashes;
    double least_device_width = 0;  ///< in every direction, however the matrix squeezes the pen
};

/// Adds the areas of paths to a scan converter. It only keeps memory from one path to the next.
class PathOutliner {
public:
    PathOutliner();
    ~PathOutliner();

    /// The path is transformed first and flattened in device space; `fineness` above 1 cuts curves more finely.
    void AddFill(ScanConverter& shape, const PathView& path, const Common::Matrix2D& mtx, double fineness = 1);

    /// The path is stroked in its own space, and the outline transformed. `shape` must use the non-zero rule.
    void AddStroke(ScanConverter& shape, const PathView& path, const Common::Matrix2D& mtx, const StrokeStyle& style);
    /// Lines as wide as a pixel, which cover whole pixels wherever they lie.
    void AddPixelLines(ScanConverter& shape, const PathView& path, const Common::Matrix2D& mtx,
                       const StrokeStyle& style);

private:
    const Polylines& CutIntoDashes(const StrokeStyle& style, double width, const CommonRect& clip_box,
                                   const Common::Matrix2D& mtx);

    Polylines m_lines, m_dashes;
    std::unique_ptr<LineOutliner> mp_stroker;
};

}  // namespace vnx::PDF
