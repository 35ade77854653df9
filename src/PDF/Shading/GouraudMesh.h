#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "Common/Point.h"

namespace vnx::PDF::Shd {

/// In the shading's space.
using MeshVertex = Point;

/// Three indices of vertices.
using MeshTriangle = std::array<uint32_t, 3>;

/// A side of a triangle.
struct MeshEdge {
    uint32_t from, to;
    uint32_t opposite;  ///< the triangle's third vertex
};

/// A vertex halfway between two others, on a side that a larger neighbour has in one piece.
struct MeshMiddle {
    uint32_t vertex;
    std::array<uint32_t, 2> side;
};

/// Triangles with a colour at each vertex, in the order of painting. Once handed out, a mesh never changes.
struct GouraudMesh {
    std::vector<MeshVertex> vertices;
    std::vector<MeshTriangle> triangles;
    /// Of a patch: the edges on its outline, all running the same way round.
    std::vector<MeshEdge> boundary;
    /// Those that must follow when vertices on the outline are moved, in an order that allows it.
    std::vector<MeshMiddle> middles;

    /// In the shading's colour space, or in its base space if that is Indexed; vertex after vertex. Of a parametric
    /// mesh: where the vertex lies in the range of the shading's parameter, from 0 to 1.
    std::vector<float> colors;
    bool is_parametric = false;
    int component_num = 0;

    std::span<const float> GetColor(size_t vertex) const {
        return std::span(colors).subspan(vertex * component_num, component_num);
    }
};

using GouraudMeshes = std::vector<std::shared_ptr<const GouraudMesh>>;

}  // namespace vnx::PDF::Shd
