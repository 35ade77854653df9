#include "PDF/Render/PDFAGG/Painters/AnnotationMarks.h"

#include <cmath>
#include <numbers>

#include "PDF/PathData.h"
#include "PDF/Render/PDFAGG/Paths/PathHinter.h"
#include "PDF/Render/PDFAGG/Paths/PathOutliner.h"
#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {
namespace {

/// The edge of the rectangle that is at the bottom on the device.
PathData MakeUnderline(const CommonRect& r, const Common::Matrix2D& device_mtx) {
    const double degrees = std::atan2(device_mtx.m_b, device_mtx.m_a) * 180 / std::numbers::pi;
    const CommonRect edge = std::abs(degrees) <= 45    ? CommonRect(r.x1, r.y1, r.x2, r.y1)
                            : std::abs(degrees) >= 135 ? CommonRect(r.x2, r.y2, r.x1, r.y2)
                            : degrees > 0              ? CommonRect(r.x2, r.y2, r.x2, r.y1)
                                                       : CommonRect(r.x1, r.y1, r.x1, r.y2);
    PathData path;
    path.MoveTo(edge.x1, edge.y1);
    path.LineTo(edge.x2, edge.y2);
    return path;
}

PathData MakeFrame(const CommonRect& r) {
    PathData path;
    path.AddRect(r.x1, r.y1, r.x2 - r.x1, r.y2 - r.y1);
    return path;
}

DashPattern MakeDashes(std::span<const double> lengths, double width) {
    DashPattern pattern;
    for (size_t i = 0; i < lengths.size(); i += 2) {
        const double gap = lengths[i + 1 < lengths.size() ? i + 1 : 0];
        pattern.AddPair(lengths[i] == 0 && gap > 0 ? width / 10 : lengths[i], gap);
    }
    if (lengths.size() % 2 != 0)
        pattern.AddPair(lengths[0], lengths[0]);
    return pattern;
}

}  // namespace

void AddBorderShape(Surface& surface, const CommonRect& rect, const LinkBorder& border) {
    ScanConverter& shape = surface.BeginShape();
    const Common::Matrix2D& device_mtx = surface.GetDeviceMatrix();
    double width = border.width * std::min(1.0, GetZoom(device_mtx));
    if (!(width >= 1e-10))
        return;
    if (surface.stroke_adjust)
        width = std::max(width, 1.0);

    const PathData path = border.is_underline ? MakeUnderline(rect, device_mtx) : MakeFrame(rect);
    PathHinter& hinter = surface.GetHinter();
    const bool is_hinted = hinter.HintStroke({path.operators, path.points}, device_mtx, width);
    const StrokeStyle style{.width = width,
                            .cap = border.dashes.empty() ? StrokeStyle::e_square_cap : StrokeStyle::e_butt_cap,
                            .dashes = MakeDashes(border.dashes, width)};
    surface.GetContext().GetOutliner().AddStroke(shape, is_hinted ? hinter.GetHintedPath() : hinter.GetDevicePath(), {},
                                                 style);
}

}  // namespace vnx::PDF
