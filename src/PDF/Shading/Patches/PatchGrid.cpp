/*
 * Cuts a patch into cells, splits them further, and turns those that show into triangles. The
 * constructor lays a grid of rows and columns; RefineByColor and SplitCell append quarters behind
 * it and only flag the parent, until DropSplitCells removes it. m_splits remembers each split, so
 * that Triangulate can tell which mesh vertices are middles of longer sides. Cells refer to
 * vertices by index, which stays valid as m_vertices grows.
 */
#include "PDF/Shading/Patches/PatchGrid.h"

#include <algorithm>
#include <utility>

namespace vnx::PDF::Shd {

namespace {

enum Side : uint8_t { e_bottom = 1, e_right = 2, e_top = 4, e_left = 8 };

/// The corner from which the diagonal leaves: 0, unless the cell is concave at corner 3.
int ChooseDiagonal(const CellQuad& p) {
    // These tell on which side of each edge of triangle 0-1-2 corner 3 lies; one sign for all
    // three means inside. For (0,0), (4,0), (0,4) and corner 3 at (1,1) the sizes are 4, 8 and 4
    // with one sign, so the diagonal runs from 3 to 1.
    const auto [least, most] = std::minmax(
        {Cross(p[1] - p[0], p[3] - p[0]), Cross(p[2] - p[1], p[3] - p[1]), Cross(p[0] - p[2], p[3] - p[2])});
    return least > 0 || most < 0 ? 3 : 0;
}

}  // namespace

PatchGrid::PatchGrid(const ShadingPatch& patch, const Breakpoints& breakpoints, size_t max_cells, Memory& memory)
    : mp_patch(&patch),
      m_max_cells(max_cells),
      m_vertices(memory.vertices),
      m_cells(memory.cells),
      m_splits(memory.splits) {
    // Clearing keeps the capacity, but it also wipes an earlier grid in the same memory.
    m_vertices.clear();
    m_cells.clear();
    m_splits.clear();
    const uint32_t columns = breakpoints.u.size(), rows = breakpoints.v.size();
    m_vertices.reserve(columns * rows);
    for (const double v : breakpoints.v) {
        const Curve curve = patch.GetCurveAlongU(v);
        for (const double u : breakpoints.u)
            m_vertices.push_back({PointOn(curve, u), u, v});
    }

    m_cells.reserve((columns - 1) * (rows - 1));
    for (uint32_t row = 0; row + 1 < rows; ++row) {
        for (uint32_t column = 0; column + 1 < columns; ++column) {
            // In a grid of 3 by 3 vertices, row 0 and column 1 give corners 1, 2, 5 and 4, with
            // the bottom and right sides on the outline.
            const uint32_t first = row * columns + column;
            const uint8_t sides = (row == 0 ? e_bottom : 0) | (column + 2 == columns ? e_right : 0) |
                                  (row + 2 == rows ? e_top : 0) | (column == 0 ? e_left : 0);
            const std::array corners{first, first + 1, first + columns + 1, first + columns};
            m_cells.push_back({corners, sides});
        }
    }
}

CellQuad PatchGrid::GetQuad(const PatchCell& cell) const {
    CellQuad quad;
    for (int i = 0; i < 4; ++i)
        quad[i] = GetCorner(cell, i).position;
    return quad;
}

void PatchGrid::RefineByColor(const MeshRequest& request) {
    const double twist = mp_patch->GetColorTwist();
    // The size is read anew each time, so quarters are tested in their turn. A refused split ends
    // the loop, as there is no room for later ones either.
    for (size_t i = 0; i < m_cells.size(); ++i)
        if (!IsCellColorFlat(m_cells[i], twist, request) && !SplitCell(i))
            break;
    DropSplitCells();
}

bool PatchGrid::IsCellColorFlat(const PatchCell& cell, double twist, const MeshRequest& request) const {
    // Unless the cell is a parallelogram, the middle of its diagonal is not where the middle colour belongs.
    const CellQuad p = Transformed(GetQuad(cell), request.matrix);
    // The distance from the middle of the diagonal to the mean of the corners. A square with one
    // corner pulled out by 8 pixels gives 2.
    if (SquaredLength(0.25 * (p[0] - p[1] + p[2] - p[3])) >= request.tolerance * request.tolerance)
        return false;

    const PatchVertex &low = GetCorner(cell, 0), &high = GetCorner(cell, 2);
    const CommonRect box = BoundingBox(p);
    // Halving both sides quarters the product: with a twist of 1 the whole patch starts at 1 and
    // passes the limit of 1/128 at 1/256, after four rounds.
    return twist * (high.u - low.u) * (high.v - low.v) <= e_color_tolerance || (box.Width() <= 1 && box.Height() <= 1);
}

uint32_t PatchGrid::AddVertex(const PatchVertex& vertex) {
    m_vertices.push_back(vertex);
    return m_vertices.size() - 1;
}

bool PatchGrid::SplitCell(size_t index) {
    if (m_cells.size() + 4 > m_max_cells)
        return false;
    // A copy, because emplace_back below may move the cells.
    const PatchCell cell = m_cells[index];
    m_cells[index].is_split = true;

    // The middles of the sides stay on the straight sides, where those of the neighbours run: no cracks open.
    uint32_t middles[4];
    // Must come before the middles are added: first_middle is the index the first of them will
    // get.
    m_splits.push_back({cell.corners, static_cast<uint32_t>(m_vertices.size())});
    for (int i = 0; i < 4; ++i) {
        // The references are read before AddVertex can move the vertices, and are taken anew for
        // the next side.
        const PatchVertex &from = GetCorner(cell, i), &to = GetCorner(cell, (i + 1) % 4);
        middles[i] = AddVertex({Midpoint(from.position, to.position), (from.u + to.u) * 0.5, (from.v + to.v) * 0.5});
    }
    // Side 0 runs along u and side 1 along v, so their middles hold those of the cell. The centre
    // comes from the patch itself, which brings the quarters closer to its true shape.
    const double u = m_vertices[middles[0]].u, v = m_vertices[middles[1]].v;
    const uint32_t center = AddVertex({mp_patch->Evaluate(u, v), u, v});

    // Quarter i keeps corner i, and halves of the two sides that meet there.
    for (int i = 0; i < 4; ++i) {
        // Quarter 1 gets middle 0, corner 1, middle 1 and the centre, so its corner 0 still has
        // the smallest u and v.
        const int before = (i + 3) % 4;
        PatchCell& quarter = m_cells.emplace_back();
        quarter.corners[i] = cell.corners[i];
        quarter.corners[(i + 1) % 4] = middles[i];
        quarter.corners[(i + 2) % 4] = center;
        quarter.corners[before] = middles[before];
        quarter.outline_sides = cell.outline_sides & (1 << i | 1 << before);
    }
    return true;
}

void PatchGrid::DropSplitCells() {
    std::erase_if(m_cells, [](const PatchCell& cell) { return cell.is_split; });
}

void PatchGrid::SortCells() {
    std::ranges::sort(m_cells, {}, [this](const PatchCell& cell) {
        const PatchVertex& corner = GetCorner(cell, 0);
        return std::pair(corner.v, corner.u);
    });
}

GouraudMesh PatchGrid::Triangulate(const MeshRequest& request) const {
    GouraudMesh mesh;
    mesh.component_num = mp_patch->GetComponentNum();
    mesh.vertices.reserve(m_vertices.size());
    mesh.colors.reserve(m_vertices.size() * mesh.component_num);
    mesh.triangles.reserve(2 * m_cells.size());

    constexpr uint32_t e_unused = UINT32_MAX;
    std::vector<uint32_t> mesh_indices(m_vertices.size(), e_unused);
    const auto use_vertex = [&](uint32_t index) {
        if (mesh_indices[index] == e_unused) {
            const PatchVertex& vertex = m_vertices[index];
            mesh_indices[index] = mesh.vertices.size();
            mesh.vertices.push_back(vertex.position);
            mesh.colors.resize(mesh.colors.size() + mesh.component_num);
            mp_patch->EvaluateColor(vertex.u, vertex.v, &mesh.colors.back() + 1 - mesh.component_num);
        }
        return mesh_indices[index];
    };

    std::vector<uint8_t> may_move(m_vertices.size());
    for (const PatchCell& cell : m_cells) {
        const CellQuad quad = GetQuad(cell);
        if (!request.Shows(BoundingBox(Transformed(quad, request.matrix))))
            continue;
        const int diagonal = ChooseDiagonal(quad);
        for (const int side : {diagonal, (diagonal + 2) % 4}) {
            const int next_side = (side + 1) % 4;
            const uint32_t a = use_vertex(cell.corners[side]), b = use_vertex(cell.corners[next_side]),
                           c = use_vertex(cell.corners[(side + 2) % 4]);
            mesh.triangles.push_back({a, b, c});
            if (cell.outline_sides & 1 << side)
                mesh.boundary.push_back({a, b, c});
            if (cell.outline_sides & 1 << next_side)
                mesh.boundary.push_back({b, c, a});
        }
        for (int i = 0; i < 4 && cell.outline_sides; ++i)
            if (cell.outline_sides & 1 << i)
                may_move[cell.corners[i]] = may_move[cell.corners[(i + 1) % 4]] = true;
    }

    // One pass in order is enough: a split whose corner is another's middle was recorded later.
    for (const SplitSides& split : m_splits) {
        for (int i = 0; i < 4; ++i) {
            const uint32_t middle = split.first_middle + i, from = split.corners[i], to = split.corners[(i + 1) % 4];
            if (!may_move[from] && !may_move[to])
                continue;
            may_move[middle] = true;
            const MeshMiddle moved{
                mesh_indices[middle], {mesh_indices[from], mesh_indices[to]}
            };
            // e_unused is the largest value, so the maximum shows whether one of the three is not
            // in the mesh.
            if (std::max({moved.vertex, moved.side[0], moved.side[1]}) != e_unused)
                mesh.middles.push_back(moved);
        }
    }
    return mesh;
}

}  // namespace vnx::PDF::Shd
