#include "PDF/Text/TextQuad.h"

#include <cmath>
#include <vector>

#include "PDF/QuadPoint.h"

namespace vnx::PDF {
namespace {

Point Normalize(Point vector) {
    const double length = std::sqrt(vector.x * vector.x + vector.y * vector.y);
    return length > 0 ? Point{vector.x / length, vector.y / length} : vector;
}

void AddDirection(Point& sum, Point from, Point to) {
    const Point direction = Normalize({to.x - from.x, to.y - from.y});
    sum = {sum.x + direction.x, sum.y + direction.y};
}

/// Maps the axes onto the mean directions along the text and upwards.
Common::Matrix2D GetMeanFrame(std::span<const TextQuad> quads) {
    Point along, up;
    for (const TextQuad& quad : quads) {
        AddDirection(along, quad[0], quad[1]);
        AddDirection(along, quad[3], quad[2]);
        AddDirection(up, quad[1], quad[2]);
        AddDirection(up, quad[0], quad[3]);
    }
    along = Normalize(along);
    up = Normalize(up);
    const Common::Matrix2D frame(along.x, along.y, up.x, up.y, 0, 0);
    return std::abs(frame.Determinant()) > 0.0001 ? frame : Common::Matrix2D();
}

}  // namespace

TextQuad UnionQuadAligned(std::span<const TextQuad> quads) {
    if (quads.size() == 1)
        return quads[0];
    const Common::Matrix2D frame = GetMeanFrame(quads);
    std::vector<QuadPoint> all;
    for (const TextQuad& quad : quads)
        all.emplace_back(quad[0], quad[1], quad[2], quad[3]);
    QuadPoint result = all[0];
    UnionQuadAligned(result, all, {frame.m_a, frame.m_b}, {frame.m_c, frame.m_d});
    return {result.p1, result.p2, result.p3, result.p4};
}

}  // namespace vnx::PDF
