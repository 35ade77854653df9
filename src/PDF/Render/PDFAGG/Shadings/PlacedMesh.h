#pragma once

#include <algorithm>
#include <ranges>
#include <vector>

#include "Common/Matrix2D.h"
#include "PDF/Render/PDFAGG/Shadings/GouraudSpanGenerator.h"
#include "PDF/Shading/GouraudMesh.h"

namespace vnx::PDF {

class ShadingColors;

/// Steps of a /Function from one end of its parameter's range to the other.
inline constexpr int e_function_steps = 4096;

/// In pixels: outlines of patches are moved out by so much at most.
inline constexpr double e_max_widening = 0.75;

/// Bands of rows, all of one height but for the last.
struct RowBands {
    int first_row, height, count;

    /// The band that holds a row, or the nearest one.
    int Find(double row) const {
        const double band = (row - first_row) / height;
        return band > 0 ? static_cast<int>(std::min(band, count - 1.0)) : 0;
    }
};

/// A mesh as the surface has it: positions in pixels, and source colours or entries of the table of a /Function.
class PlacedMesh {
public:
    PlacedMesh(const Shd::GouraudMesh& mesh, const Common::Matrix2D& matrix, ShadingColors& colors,
               const RowBands& bands);

    Point GetPosition(size_t vertex) const { return m_positions[vertex]; }
    GouraudSpanGenerator::Corner GetCorner(size_t vertex) const {
        return {m_positions[vertex], &m_colors[vertex * m_color_size]};
    }

    /// The triangles that may touch a band, in the order of painting.
    auto GetTriangles(int band) const {
        const auto get = [this](uint32_t i) -> const Shd::MeshTriangle& { return m_mesh.triangles[i]; };
        const std::span all(m_order);
        return std::views::transform(
            m_starts.empty() ? all : all.subspan(m_starts[band], m_starts[band + 1] - m_starts[band]), get);
    }

private:
    void Widen();
    Point GetOutwardNormal(const Shd::MeshEdge& edge) const;
    void SortIntoBands(const RowBands& bands);

    const Shd::GouraudMesh& m_mesh;
    size_t m_color_size;
    std::vector<Point> m_positions;
    std::vector<uint8_t> m_colors;
    std::vector<uint32_t> m_order;   // the triangles of one band after the other,
    std::vector<uint32_t> m_starts;  // which begin here; empty if all bands look through all triangles
};

}  // namespace vnx::PDF
