#include "XPS2PDF/PathConversion.h"

#include <cmath>
#include <numbers>
#include <span>
#include <utility>

#include "Common/Ascii.h"
#include "PDF/Writer/Arcs.h"

namespace vnx::xps2pdf {

namespace {

class PathConverter {
public:
    explicit PathConverter(PathUse use) : m_use(use) {}

    ConvertedPath Convert(const xps::PathGeometry& geometry);

private:
    bool DrawsFigure() const { return m_use != PathUse::e_fill || m_is_filled; }
    bool DrawsSide() const { return m_use != PathUse::e_stroke || m_is_stroked; }

    Point TakePoint(std::span<const double>& numbers, bool is_relative) const {
        const Point offset = is_relative ? m_pen : Point{0, 0}, taken{numbers[0] + offset.x, numbers[1] + offset.y};
        numbers = numbers.subspan(2);
        return taken;
    }

    void Run(char command, bool is_relative, std::span<const double> numbers);
    void MoveTo(Point point);
    void LineTo(Point point);
    void CurveTo(Point control1, Point control2, Point end);
    void ArcTo(std::span<const double> shape, Point end);
    void Close();
    /// Begins a side. False when it isn't drawn.
    bool BeginSide(Point end);

    PathUse m_use;
    ConvertedPath m_result;
    bool m_is_filled = true, m_is_stroked = true;
    bool m_has_figure = false;  ///< in the result, to which sides can be added
    bool m_has_gap = false;     ///< a side of the figure was left out
    Point m_pen, m_start;
    Point m_control;  ///< the last one of a cubic curve that came right before; else the pen
};

ConvertedPath PathConverter::Convert(const xps::PathGeometry& geometry) {
    std::span<const double> rest = geometry.points;
    for (const char letter : geometry.operations) {
        const char command = Ascii::ToLower(letter);
        const size_t count = xps::PathGeometry::CountNumbers(letter);
        if ((count == 0 && command != 'z') || count > rest.size())
            break;
        Run(command, letter == command, rest.first(count));
        if (command != 'c' && command != 's')
            m_control = m_pen;
        rest = rest.subspan(count);
    }
    if (geometry.transform != Common::Matrix2D())
        m_result.path.Transform(geometry.transform);
    return std::move(m_result);
}

void PathConverter::Run(char command, bool is_relative, std::span<const double> n) {
    const auto take = [&] { return TakePoint(n, is_relative); };
    switch (command) {
        case 'm':
            return MoveTo(take());
        case 'l':
            return LineTo(take());
        case 'h':
            return LineTo({n[0] + (is_relative ? m_pen.x : 0), m_pen.y});
        case 'v':
            return LineTo({m_pen.x, n[0] + (is_relative ? m_pen.y : 0)});
        case 'c': {
            const Point control1 = take(), control2 = take();
            return CurveTo(control1, control2, take());
        }
        case 's': {
            const Point control1{2 * m_pen.x - m_control.x, 2 * m_pen.y - m_control.y}, control2 = take();
            return CurveTo(control1, control2, take());
        }
        case 'q': {
            const Point control = take(), end = take();
            return CurveTo({(m_pen.x + 2 * control.x) / 3, (m_pen.y + 2 * control.y) / 3},
                           {(2 * control.x + end.x) / 3, (2 * control.y + end.y) / 3}, end);
        }
        case 'a': {
            const std::span<const double> shape = n.first(5);
            n = n.subspan(5);
            return ArcTo(shape, take());
        }
        case 'f':
            m_result.is_winding = std::abs(n[0]) >= 0.001;
            return;
        case 'x':
            m_is_stroked = std::abs(n[0]) >= 0.001;
            return;
        case 'y':
            m_is_filled = std::abs(n[0]) >= 0.001;
            return;
        default:
            return Close();
    }
}

void PathConverter::MoveTo(Point point) {
    m_pen = m_start = point;
    m_has_figure = m_has_gap = false;
}

bool PathConverter::BeginSide(Point end) {
    if (!DrawsFigure() || !DrawsSide()) {
        m_has_gap = true;
        m_has_figure = false;
        m_pen = end;
        return false;
    }
    if (!m_has_figure)
        m_result.path.MoveTo(m_pen.x, m_pen.y);
    m_has_figure = true;
    m_pen = end;
    return true;
}

void PathConverter::LineTo(Point point) {
    if (BeginSide(point))
        m_result.path.LineTo(point.x, point.y);
}

void PathConverter::CurveTo(Point control1, Point control2, Point end) {
    m_control = control2;
    if (BeginSide(end))
        m_result.path.CubicTo(control1.x, control1.y, control2.x, control2.y, end.x, end.y);
}

void PathConverter::ArcTo(std::span<const double> shape, Point end) {
    const PDF::BezierArc arc = PDF::SvgArcToBezier(m_pen, shape[0], shape[1], shape[2] * std::numbers::pi / 180,
                                                   std::abs(shape[3]) >= 0.01, std::abs(shape[4]) >= 0.01, end);
    if (!BeginSide(end))
        return;
    for (std::span<const Point> p = arc.GetCurves(); p.size() >= 3; p = p.subspan(3))
        m_result.path.CubicTo(p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y);
    if (arc.count <= 1)
        m_result.path.LineTo(end.x, end.y);
}

void PathConverter::Close() {
    if (m_has_gap && DrawsFigure()) {  // closing the path would lead to where the gap ended
        const bool is_stroked = std::exchange(m_is_stroked, true);
        LineTo(m_start);
        m_is_stroked = is_stroked;
    } else if (m_has_figure) {
        m_result.path.Close();
    }
    m_pen = m_start;
    m_has_figure = m_has_gap = false;
}

}  // namespace

ConvertedPath ConvertGeometry(const xps::PathGeometry& geometry, PathUse use) {
    ConvertedPath converted = PathConverter(use == PathUse::e_clip ? PathUse::e_fill : use).Convert(geometry);
    if (use != PathUse::e_clip || !converted.path.operators.empty())
        return converted;
    return PathConverter(PathUse::e_clip).Convert(geometry);
}

}  // namespace vnx::xps2pdf
