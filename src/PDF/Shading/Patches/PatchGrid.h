#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "PDF/Shading/GouraudMesh.h"
#include "PDF/Shading/MeshRequest.h"
#include "PDF/Shading/Patches/Breakpoints.h"

namespace vnx::PDF::Shd {

struct PatchVertex {
    Point position;  ///< in the shading's space
    double u, v;
};

/// A quadrilateral of a patch.
struct PatchCell {
    /// Vertices, counter-clockwise in u and v from the smallest of both.
    std::array<uint32_t, 4> corners;
    /// Bit i: the side from corner i to the next lies on the patch's outline.
    uint8_t outline_sides = 0;
    /// Four smaller cells have taken its place.
    bool is_split = false;
};

/// The corners of a cell that was split, and the first of four vertices in the middles of its sides.
struct SplitSides {
    std::array<uint32_t, 4> corners;
    uint32_t first_middle;
};

/// A patch cut into cells, in the order of painting.
class PatchGrid {
public:
    /// What one grid after the other is built in.
    struct Memory {
        std::vector<PatchVertex> vertices;
        std::vector<PatchCell> cells;
        std::vector<SplitSides> splits;
    };

    /// The patch and the memory must outlive the grid. No splitting takes the cells beyond `max_cells`.
    PatchGrid(const ShadingPatch& patch, const Breakpoints& breakpoints, size_t max_cells, Memory& memory);

    const std::vector<PatchCell>& GetCells() const { return m_cells; }
    const PatchVertex& GetCorner(const PatchCell& cell, int corner) const { return m_vertices[cell.corners[corner]]; }
    CellQuad GetQuad(const PatchCell& cell) const;

    /// Splits cells until two triangles render each one's colours well, or it is no larger than a pixel.
    void RefineByColor(const MeshRequest& request);

    /// Appends the four quarters of a cell, unless there is no room for them.
    bool SplitCell(size_t index);
    void DropSplitCells();
    /// By ascending v, then u, of the first corner.
    void SortCells();

    /// Two triangles for each cell that shows.
    GouraudMesh Triangulate(const MeshRequest& request) const;

private:
    bool IsCellColorFlat(const PatchCell& cell, double twist, const MeshRequest& request) const;
    uint32_t AddVertex(const PatchVertex& vertex);

    const ShadingPatch* mp_patch;
    size_t m_max_cells;
    std::vector<PatchVertex>& m_vertices;
    std::vector<PatchCell>& m_cells;
    std::vector<SplitSides>& m_splits;
};

}  // namespace vnx::PDF::Shd
