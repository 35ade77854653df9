#include "PDF/Annots/LineEnding.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <numbers>

#include "Common/PlaneGeometry.h"
#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"

namespace vnx::PDF::Annots::annotdetail {
namespace {

/// In units of the shape's size, with the end of the line at the origin and the line coming from the left.
struct Ending {
    std::string_view name;
    bool is_closed;
    std::initializer_list<Point> joined;  ///< The line goes on through these.
    std::initializer_list<Point> apart = {};
};

constexpr double cos30 = std::numbers::sqrt3 / 2, root2 = std::numbers::sqrt2;

// clang-format off
/// By `Line::EndingStyle`.
constexpr Ending endings[] = {
    {"Square",       true,  {{-1, 0}, {-1, -0.5}, {0, -0.5}, {0, 0.5}, {-1, 0.5}, {-1, 0}}},
    {"Circle",       true,  {}},
    {"Diamond",      true,  {{-root2, 0}, {-root2 / 2, root2 / 2}, {0, 0}, {-root2 / 2, -root2 / 2}, {-root2, 0}}},
    {"OpenArrow",    false, {{0, 0}}, {{-cos30, -0.5}, {0, 0}, {-cos30, 0.5}}},
    {"ClosedArrow",  true,  {{-cos30, 0}, {-cos30, -0.5}, {0, 0}, {-cos30, 0.5}, {-cos30, 0}}},
    {"Butt",         false, {{0, 0}}, {{0, -1 / 1.5}, {0, 1 / 1.5}}},
    {"ROpenArrow",   false, {{-cos30, 0}, {0, 0.5}}, {{-cos30, 0}, {0, -0.5}}},
    {"RClosedArrow", true,  {{-cos30, 0}, {0, 0.5}, {0, -0.5}, {-cos30, 0}}},
    {"Slash",        false, {{0, 0}}, {{0.5 / 1.5, -cos30 / 1.5}, {-0.5 / 1.5, cos30 / 1.5}}},
    {"None",         false, {{0, 0}}},
    {"Unknown",      false, {{0, 0}}},
};
// clang-format on
static_assert(std::size(endings) == Line::e_Unknown + 1);

void TraceEnding(ElementBuilder& path, Point from, const Ending& ending, const Common::Matrix2D& frame) {
    path.MoveTo(from.x, from.y);
    for (const Point& unit : ending.joined) {
        const auto [x, y] = frame.Mult(unit);
        path.LineTo(x, y);
    }
    for (const Point& unit : ending.apart) {
        const auto [x, y] = frame.Mult(unit);
        &unit == ending.apart.begin() ? path.MoveTo(x, y) : path.LineTo(x, y);
    }
}

}  // namespace

Line::EndingStyle FindEndingStyle(std::string_view name) { return FindRowByName<Line::EndingStyle>(endings, name); }

std::string_view GetEndingName(Line::EndingStyle style) { return GetRow(endings, style).name; }

Rect DrawLineEnding(Point from, Point to, double width, Line::EndingStyle style, ElementBuilder& builder,
                    ElementWriter& writer, bool fill) {
    CommonRect drawn(to.x, to.y, to.x, to.y);
    const auto write_path = [&](bool is_filled) {
        Element* path = builder.PathEnd();
        path->SetPathStroke(true);
        path->SetPathFill(is_filled);
        if (CommonRect box; path->GetBBox(box))
            drawn.UnionWith(box);
        writer.WriteElement(path);
    };

    const Point along = from == to ? Point{1, 0} : Normalized(to - from);
    builder.PathBegin();
    if (style == Line::e_Circle) {
        const double radius = 3 * width + 1;
        const Point center = to - radius * along;
        TracePolyline(builder, std::array{from, center - radius * along});
        write_path(false);
        builder.PathBegin();
        builder.Ellipse(center.x, center.y, radius, radius);
    } else {
        const double size = std::min(5 * width + 2, 0.7 * Length(to - from));
        TraceEnding(builder, from, GetRow(endings, style), MakeFrame(to, size * along));
    }
    write_path(fill && GetRow(endings, style).is_closed);
    return drawn;
}

}  // namespace vnx::PDF::Annots::annotdetail
