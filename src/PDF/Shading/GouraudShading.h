#pragma once

#include <mutex>

#include "PDF/Shading/MeshShading.h"

namespace vnx::PDF::Shd {

/// Types 4 and 5: triangles, in free form or as a lattice. The stream is read when the mesh is first asked for.
class GouraudShading final : public MeshShading {
public:
    explicit GouraudShading(SDF::Obj* shading_stream) : MeshShading(shading_stream) {}

    std::shared_ptr<const GouraudMesh> GetGouraudMesh() const override;

private:
    GouraudMesh Parse() const;

    mutable std::mutex m_mutex;
    mutable std::shared_ptr<const GouraudMesh> mp_mesh;
};

}  // namespace vnx::PDF::Shd
