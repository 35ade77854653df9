#include "PDF2XPS/Paint/GradientBrush.h"

#include <cmath>

#include "Common/Numeric.h"
#include "Common/PlaneGeometry.h"
#include "PDF/Shading/GradientStops.h"
#include "PDF2XPS/Paint/MarkupValues.h"

namespace vnx::pdf2xps {
namespace {

using Common::Matrix2D;
using PDF::Shading;

/// Some readers know no sharp edge at the very end of a gradient. So one that isn't extended there goes on for a
/// little, with what lies beyond.
constexpr double e_stop_margin = 0.01;

/// The part of the brush's way that is the shading's own.
struct Way {
    double from, to;
};

std::vector<xps::GradientStop> MakeStops(const Shading& shading, const Way& way, bool is_reversed, bool with_background,
                                         bool as_opacity) {
    xps::Color beyond(0, 0, 0, 0);
    if (with_background && shading.HasBackground())
        beyond = MakeColor(shading.GetBackground(), shading.GetBaseColorSpace(), as_opacity);

    std::vector<xps::GradientStop> stops;
    if (!(is_reversed ? shading.IsExtendEnd() : shading.IsExtendStart()))
        stops = {
            {beyond, 0       },
            {beyond, way.from}
        };
    for (const auto& [position, rgb] : PDF::FindGradientStops(shading, is_reversed))
        stops.push_back({MakeColor(rgb, as_opacity), std::lerp(way.from, way.to, position)});
    if (!(is_reversed ? shading.IsExtendStart() : shading.IsExtendEnd()))
        stops.insert(stops.end(), {
                                      {beyond, way.to},
                                      {beyond, 1     }
        });
    return stops;
}

Point Interpolate(Point start, Point end, double part) {
    return {std::lerp(start.x, end.x, part), std::lerp(start.y, end.y, part)};
}

// Some readers lose the transform of a gradient, so it has none where that can be.

void Place(xps::LinearGradientBrush& brush, const Matrix2D& matrix) {
    // The way runs across the lines of equal colours, wherever the matrix turns these.
    const double x = brush.end.x - brush.start.x, y = brush.end.y - brush.start.y, length = x * x + y * y;
    const Matrix2D back = matrix.Inverse();
    const double across_x = (x * back.m_a + y * back.m_b) / length, across_y = (x * back.m_c + y * back.m_d) / length;
    const double steepness = across_x * across_x + across_y * across_y;
    brush.start = matrix.Mult(brush.start);
    brush.end = {brush.start.x + across_x / steepness, brush.start.y + across_y / steepness};
}

void Place(xps::RadialGradientBrush& brush, const Matrix2D& matrix) {
    const double scale = XScale(matrix), other_scale = YScale(matrix);
    const double skew = matrix.m_a * matrix.m_c + matrix.m_b * matrix.m_d;
    constexpr double e_round = 1e-4;  // what keeps circles as they are
    if (std::abs(scale - other_scale) > e_round * scale || std::abs(skew) > e_round * scale * other_scale) {
        brush.transform = matrix;
        return;
    }
    brush.center = matrix.Mult(brush.center);
    brush.origin = matrix.Mult(brush.origin);
    brush.radius_x = brush.radius_y = brush.radius_x * scale;
}

}  // namespace

bool HasExtent(const Shading& shading) {
    if (shading.GetType() == Shading::e_axial_shading) {
        Point start, end;
        shading.GetCoords(start.x, start.y, end.x, end.y);
        return !Common::AlmostEqual(start.x, end.x) || !Common::AlmostEqual(start.y, end.y);
    }
    return shading.GetType() != Shading::e_radial_shading || PDF::GradientCircles(shading).outer.radius > 0;
}

bool IsGradient(const Shading& shading) {
    if (shading.GetType() == Shading::e_radial_shading) {
        const PDF::GradientCircles circles(shading);
        return circles.GetMargin() > 1e-3 * circles.outer.radius;  // or the colours would begin at the edge
    }
    return shading.GetType() == Shading::e_axial_shading;
}

std::shared_ptr<xps::Brush> MakeGradientBrush(const Shading& shading, const Matrix2D& matrix, bool with_background,
                                              bool as_opacity) {
    if (shading.GetType() == Shading::e_axial_shading) {
        const Way way{shading.IsExtendStart() ? 0 : e_stop_margin, shading.IsExtendEnd() ? 1 : 1 - e_stop_margin};
        Point start, end;
        shading.GetCoords(start.x, start.y, end.x, end.y);
        auto brush = std::make_shared<xps::LinearGradientBrush>();
        brush->start = Interpolate(start, end, -way.from / (way.to - way.from));
        brush->end = Interpolate(start, end, (1 - way.from) / (way.to - way.from));
        brush->stops = MakeStops(shading, way, false, with_background, as_opacity);
        Place(*brush, matrix);
        return brush;
    }

    const PDF::GradientCircles circles(shading);
    const PDF::Circle &inner = circles.inner, &outer = circles.outer;
    const bool is_extended = circles.is_reversed ? shading.IsExtendStart() : shading.IsExtendEnd();
    // Here the colours begin at a point: the tip of the cone through both circles.
    const double ratio = inner.radius / outer.radius, to = is_extended ? 1 : 1 - e_stop_margin;
    auto brush = std::make_shared<xps::RadialGradientBrush>();
    brush->origin = {(inner.x - ratio * outer.x) / (1 - ratio), (inner.y - ratio * outer.y) / (1 - ratio)};
    brush->center = Interpolate(brush->origin, {outer.x, outer.y}, 1 / to);
    brush->radius_x = brush->radius_y = outer.radius / to;
    brush->stops = MakeStops(shading, {ratio * to, to}, circles.is_reversed, with_background, as_opacity);
    Place(*brush, matrix);
    return brush;
}

}  // namespace vnx::pdf2xps
