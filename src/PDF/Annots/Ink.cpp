#include "PDF/Annots/Ink.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "Common/Exception.h"
#include "Common/PlaneGeometry.h"
#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"
#include "PDF/Annots/CurveFit.h"
#include "PDF/Annots/InkEraser.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {
namespace {

using namespace annotdetail;
using Stroke = InkEraser::Stroke;

constexpr double e_dot_radius = 0.01;
constexpr double e_squared_tolerance = 4;
constexpr char smoothing_key[] = "__smooth_with_bezier_curve";

/// The limit holds for all together: a small file can name one long path again and again.
std::vector<Stroke> ReadStrokes(const SDF::Obj& dict) {
    std::vector<Stroke> strokes;
    size_t points_left = e_max_points;
    for (const SDF::Obj* path : FindElements(&dict, "InkList"))
        points_left -= strokes.emplace_back(ReadPoints(path, points_left)).size();
    return strokes;
}

/// Whether it has steps too long to be samples of a moving pen.
bool IsSparse(const Stroke& stroke) {
    constexpr double e_max_step = 20;
    return std::ranges::adjacent_find(stroke, [](Point a, Point b) { return Length(b - a) > e_max_step; }) !=
           stroke.end();
}

/// Returns the box around the curves' points, control points included.
CommonRect TraceCurves(ElementBuilder& path, const Stroke& stroke) {
    std::vector<BezierSegment> segments;
    FitCurve(stroke, e_squared_tolerance, segments);
    CommonRect box = BoundingBox(segments.front());
    path.MoveTo(stroke.front().x, stroke.front().y);
    for (const BezierSegment& segment : segments) {
        const auto& [start, first, second, end] = segment;
        path.CurveTo(first.x, first.y, second.x, second.y, end.x, end.y);
        box.UnionWith(BoundingBox(segment));
    }
    return box;
}

CommonRect TraceStroke(ElementBuilder& path, const Stroke& stroke, bool is_smooth) {
    if (stroke.size() == 1)
        path.Ellipse(stroke[0].x, stroke[0].y, e_dot_radius, e_dot_radius);
    else if (is_smooth)
        return TraceCurves(path, stroke);
    else
        TracePolyline(path, stroke);
    return BoundingBox(stroke);
}

}  // namespace

Ink Ink::Create(SDF::SDFDoc& doc, const Rect& pos) {
    Ink ink(Annot::Create(doc, e_Ink, pos));
    ink.SetColor({1, 0, 0});
    ink.GetDict().PutArray("InkList");
    return ink;
}

int Ink::GetPathCount() const { return static_cast<int>(FindElements(&GetDict(), "InkList").size()); }

SDF::Obj* Ink::FindPath(uint32_t index) const {
    const std::span<SDF::Obj* const> paths = FindElements(&GetDict(), "InkList");
    return index < paths.size() && paths[index]->IsArray() ? paths[index] : nullptr;
}

int Ink::GetPointCount(uint32_t path_index) const {
    return static_cast<int>(ElementsOf(FindPath(path_index)).size() / 2);
}

Point Ink::GetPoint(uint32_t path_index, uint32_t point_index) const {
    const SDF::Obj* path = FindPath(path_index);
    return path && size_t{2} * point_index < path->Size() ? ReadPoint(*path, point_index) : Point{};
}

void Ink::SetPoint(uint32_t path_index, uint32_t point_index, Point point) {
    SDF::Obj* path = FindPath(path_index);
    VNX_CHECK(path_index < e_max_points && point_index < e_max_points, "index out of bounds.");
    if (!path) {
        SDF::Obj* paths = GetDict().FindOrPutArray("InkList");
        while (paths->Size() < path_index)
            paths->PushBackArray();
        path = paths->InsertArray(path_index);
    }
    WritePoint(*path, point_index, point);
    IncludePointImpl(point);
}

bool Ink::Erase(Point from, Point to, double width) {
    const double numbers[] = {from.x, from.y, to.x, to.y, width};
    const InkEraser eraser(from, to, width);
    CommonRect overlap;
    if (!(width > 0) || !std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); }) ||
        !overlap.IntersectRect(GetRect(), eraser.GetBox()))
        return false;
    if (!GetDict().FindArray("InkList"))
        return true;

    std::vector<Stroke> strokes = ReadStrokes(GetDict());
    eraser.Erase(strokes);
    SDF::Obj* paths = GetDict().PutArray("InkList");
    for (const Stroke& stroke : strokes) {
        SDF::Obj* path = paths->PushBackArray();
        for (const Point& point : stroke) {
            path->PushBackNumber(point.x);
            path->PushBackNumber(point.y);
        }
    }
    return true;
}

bool Ink::GetSmoothing() const {
    const SDF::Obj* characteristics = GetDict().FindDict("MK");
    return !characteristics || characteristics->FindBool(smoothing_key, true);
}

void Ink::ChangeRectImpl(const Rect& new_rect) {
    const std::vector<Stroke> strokes = ReadStrokes(GetDict());
    const Common::Matrix2D old_to_new = ChangeRectAroundStroke(new_rect);
    for (uint32_t i = 0; i < strokes.size(); ++i)
        for (uint32_t j = 0; j < strokes[i].size(); ++j)
            SetPoint(i, j, old_to_new.Mult(strokes[i][j]));
}

/// Programs store boxes and arrows as ink, by their corners alone. Smoothed, a box would become a balloon.
void Ink::PrepareRefreshImpl() {
    if (std::ranges::any_of(ReadStrokes(GetDict()), IsSparse))
        GetDict().FindOrPutDict("MK")->PutBool(smoothing_key, false);
}

void Ink::RefreshAppearanceImpl() {
    const std::vector<Stroke> strokes = ReadStrokes(GetDict());
    if (strokes.empty())
        return;
    const bool is_smooth = GetSmoothing(), has_color = GetColorCompNum() > 0;

    AppearanceWriter writer(*this);
    writer.UseBorderAsPen();
    writer.SetOpacity(GetOpacity());
    writer.GetState().SetLineCap(GState::e_round_cap);
    writer.GetState().SetLineJoin(GState::e_round_join);
    if (GetDict().FindName("IT") == "InkHighlight")
        writer.GetState().SetBlendMode(GState::e_bl_multiply);
    writer.WriteState();

    std::optional<CommonRect> drawn;
    for (const Stroke& stroke : strokes) {
        if (stroke.empty())
            continue;
        const CommonRect box = TraceStroke(writer.BeginPath(), stroke, is_smooth);
        writer.WritePath({.stroke = has_color});
        drawn = drawn.value_or(box);
        drawn->UnionWith(box);
    }
    if (drawn) {
        drawn->Inflate(GetBorderStyle().width / 2 + (is_smooth ? 0.5 : 0));
        is_smooth ? SetRect(*drawn) : IncludeRectImpl(*drawn);
    }
    writer.End();
}

}  // namespace vnx::PDF::Annots
