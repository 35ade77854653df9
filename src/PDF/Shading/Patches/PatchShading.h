#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <vector>

#include "Common/Limits.h"
#include "PDF/Shading/MeshShading.h"
#include "PDF/Shading/Patches/PatchGrid.h"

namespace vnx::PDF::Shd {

/// Types 6 and 7: Coons and tensor-product patches. The stream is read when meshes are first asked for.
/// The last tessellation is kept, so that a viewer that scrolls pays only for the patches at the edge of its window.
class PatchShading final : public MeshShading {
public:
    explicit PatchShading(SDF::Obj* shading_stream) : MeshShading(shading_stream) {}

    GouraudMeshes GetGouraudMeshes(const MeshRequest& request) const override;

private:
    /// What is known of one patch at the scale of the last request.
    struct Tessellation {
        std::shared_ptr<const GouraudMesh> mesh;
        bool is_whole = false;  ///< the clip took nothing away from the mesh
    };
    /// What the patches of one request may still spend together. The comparisons are about a second's work.
    struct Budget {
        std::atomic<int64_t> cells = Common::Limits::e_max_mesh_elements;
        std::atomic<int64_t> fold_comparisons = 1 << 25;
    };

    std::vector<ShadingPatch> Parse() const;
    void RebuildMeshes(const MeshRequest& request, bool keep_whole) const;
    GouraudMesh Tessellate(const ShadingPatch& patch, const MeshRequest& request, Budget& budget,
                           PatchGrid::Memory& memory) const;

    mutable std::mutex m_mutex;
    mutable std::optional<std::vector<ShadingPatch>> m_patches;
    mutable std::optional<MeshRequest> m_request;  // the one that m_tessellations answer
    mutable std::vector<Tessellation> m_tessellations;
};

}  // namespace vnx::PDF::Shd
