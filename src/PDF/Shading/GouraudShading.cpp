#include "PDF/Shading/GouraudShading.h"

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "PDF/Shading/MeshReader.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Shd {

namespace {

/// Flag 1 joins a vertex to the last two of the previous triangle, flag 2 to its first and last.
/// Any other begins a triangle with the next two vertices, whatever their flags.
std::vector<MeshTriangle> JoinByFlags(const std::vector<uint32_t>& flags) {
    std::vector<MeshTriangle> triangles;
    for (uint32_t i = 0; i < flags.size();) {
        if (!triangles.empty() && (flags[i] == 1 || flags[i] == 2)) {
            const auto [a, b, c] = triangles.back();
            triangles.push_back({flags[i] == 1 ? b : a, c, i});
            i += 1;
        } else {
            if (i + 2 < flags.size())
                triangles.push_back({i, i + 1, i + 2});
            i += 3;
        }
    }
    return triangles;
}

std::vector<MeshTriangle> JoinAsLattice(uint32_t vertex_count, uint32_t per_row) {
    std::vector<MeshTriangle> triangles;
    for (uint32_t row = 0; row + 1 < vertex_count / per_row; ++row) {
        for (uint32_t i = row * per_row; i + 1 < (row + 1) * per_row; ++i) {
            triangles.push_back({i, i + 1, i + per_row});
            triangles.push_back({i + 1, i + per_row, i + per_row + 1});
        }
    }
    return triangles;
}

}  // namespace

std::shared_ptr<const GouraudMesh> GouraudShading::GetGouraudMesh() const {
    const std::lock_guard lock(m_mutex);
    if (!mp_mesh)
        mp_mesh = std::make_shared<const GouraudMesh>(Parse());
    return mp_mesh;
}

GouraudMesh GouraudShading::Parse() const {
    const bool is_lattice = GetType() == Shading::e_lattice_gouraud_shading;
    const int per_row = is_lattice ? GetSDFObj()->GetValue("VerticesPerRow")->GetInt() : 0;
    VNX_CHECK(!is_lattice || per_row >= 2, "VerticesPerRow must be greater than 2");

    MeshReader reader(*this);
    GouraudMesh mesh;
    mesh.component_num = reader.GetComponentNum();
    mesh.is_parametric = IsParametric();
    std::vector<uint32_t> flags;
    for (; reader.HasFlag(); reader.EndRecord()) {
        const uint32_t flag = reader.ReadFlag();
        if (!reader.Has(1, 1))
            break;
        VNX_CHECK(flags.size() < Common::Limits::e_max_mesh_elements, "Too many vertices in " + reader.Describe());
        flags.push_back(flag);
        mesh.vertices.push_back(reader.ReadPoint());
        reader.ReadColor(mesh.colors);
    }
    mesh.triangles = is_lattice ? JoinAsLattice(flags.size(), per_row) : JoinByFlags(flags);
    return mesh;
}

}  // namespace vnx::PDF::Shd
