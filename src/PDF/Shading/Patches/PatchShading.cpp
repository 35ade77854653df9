/*
 * Reads the patches once, on first need, and keeps meshes that answer the latest request.
 * GetGouraudMeshes holds m_mutex throughout, since it fills the caches from a const method; a
 * changed request goes to RebuildMeshes, which may run Tessellate on several threads. Tessellate
 * chains the steps for one patch: breakpoints, grid, refinement by colour, folds, triangles. A
 * shared budget of cells and comparisons limits the work over the patches together.
 */
#include "PDF/Shading/Patches/PatchShading.h"

#include <algorithm>
#include <utility>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "PDF/Color/SpaceQueries.h"
#include "PDF/Shading/MeshReader.h"
#include "PDF/Shading/Patches/Folds.h"
#include "PDF/Utility/Threads.h"

namespace vnx::PDF::Shd {

namespace {

constexpr size_t e_outline_points = 12;
constexpr size_t e_all_points = 16;

// 1024 breakpoints each way make 1023 by 1023 cells, which stays below 1 << 20.
constexpr size_t e_max_breakpoints = 1024;
constexpr int64_t e_max_patch_cells = 1 << 20;

/// The points and corner colours of a record, as the stream orders them.
struct PatchRecord {
    std::vector<Point> points;
    std::vector<float> colors;

    /// Keeps only what the next record takes over: nothing for flag 0, else the second, third or fourth side.
    void KeepSharedSide(uint32_t flag) {
        const size_t component_num = colors.size() / 4;
        if (flag != 0) {
            // Needs a full record and a flag of at most 3. Flag 3 brings points 9, 10, 11 and 0 to
            // the front, so the rotation has to wrap within the 12 outline points; the colours
            // become those of corners 3 and 0.
            std::rotate(points.begin(), points.begin() + 3 * flag, points.begin() + e_outline_points);
            std::rotate(colors.begin(), colors.begin() + flag * component_num, colors.end());
        }
        points.resize(flag ? 4 : 0);
        colors.resize(flag ? 2 * component_num : 0);
    }
};

}  // namespace

GouraudMeshes PatchShading::GetGouraudMeshes(const MeshRequest& request) const {
    VNX_CHECK(request.tolerance > 0, "Bad parameter values");
    const std::lock_guard lock(m_mutex);
    if (!m_patches)
        m_patches = Parse();

    if (m_request != request) {
        // If the rebuilding fails, the meshes answer no request at all.
        const std::optional<MeshRequest> previous = std::exchange(m_request, std::nullopt);
        // A mesh is in the shading's space, so one built wholly inside the clip serves again after
        // a shift or under another clip.
        RebuildMeshes(request, previous && previous->IsAsFineAs(request));
        m_request = request;
    }

    GouraudMeshes meshes;
    for (const Tessellation& tessellation : m_tessellations)
        if (tessellation.mesh)
            meshes.push_back(tessellation.mesh);
    return meshes;
}

std::vector<ShadingPatch> PatchShading::Parse() const {
    const size_t point_count = GetType() == Shading::e_coons_shading ? e_outline_points : e_all_points;
    std::vector<ShadingPatch> patches;
    PatchRecord record;
    for (MeshReader reader(*this); reader.HasFlag(); reader.EndRecord()) {
        const uint32_t flag = reader.ReadFlag();
        // The shared side brings 4 points and 2 colours: a Coons patch with flag 1 reads 8 points
        // and 2 colours.
        const size_t new_points = point_count - (flag ? 4 : 0), new_colors = flag ? 2 : 4;
        // Behind a record that is cut short or garbled no other can be found, but those before it are good.
        if (!reader.Has(new_points, new_colors) || (flag > 3 && !patches.empty()))
            break;
        // A first record has no neighbour, so a flag other than 0 is an error there; behind other
        // patches a flag above 3 has already ended the loop.
        VNX_CHECK(flag == 0 || !patches.empty(), "Invalid edge flag in " + reader.Describe());
        VNX_CHECK(patches.size() < Common::Limits::e_max_patches, "Too many patches in " + reader.Describe());

        record.KeepSharedSide(flag);
        for (size_t i = 0; i < new_points; ++i)
            record.points.push_back(reader.ReadPoint());
        for (size_t i = 0; i < new_colors; ++i)
            reader.ReadColor(record.colors);
        patches.emplace_back(record.points, record.colors);
    }
    return patches;
}

void PatchShading::RebuildMeshes(const MeshRequest& request, bool keep_whole) const {
    // Each index is written by one thread alone, and `previous` stays untouched, so a second
    // build_all can copy from it again.
    const std::vector<Tessellation> previous =
        std::exchange(m_tessellations, std::vector<Tessellation>(m_patches->size()));
    const auto build = [&](size_t i, Budget& budget, PatchGrid::Memory& memory) {
        const ShadingPatch& patch = (*m_patches)[i];
        const CommonRect box = patch.GetDeviceBBox(request.matrix);
        const bool is_whole = request.clip.ContainsRect(box);

        if (!std::isfinite(box.Width() + box.Height()) || !request.Shows(box))
            m_tessellations[i] = {};
        else if (keep_whole && is_whole && previous[i].is_whole)
            budget.cells -= (m_tessellations[i] = previous[i]).mesh->triangles.size() / 2;
        else
            m_tessellations[i] = {std::make_shared<const GouraudMesh>(Tessellate(patch, request, budget, memory)),
                                  is_whole};
    };

    const auto build_all = [&](int threads) {
        Budget budget;
        std::atomic<size_t> next = 0;
        RunOnThreads(threads, [&] {
            PatchGrid::Memory memory;
            for (size_t i; (i = next++) < m_patches->size();)
                build(i, budget, memory);
        });
        // True if the budget never ran short: cells only go down, so with e_max_patch_cells left
        // at the end each patch had the full limit. Otherwise the patches are built again one by
        // one, in their order.
        return budget.cells >= e_max_patch_cells && budget.fold_comparisons > 0;
    };
    // Which patches go short must not depend on the threads.
    if (!build_all(m_patches->size() > 1 ? PlanThreads(0) : 1))
        build_all(1);
}

GouraudMesh PatchShading::Tessellate(const ShadingPatch& patch, const MeshRequest& request, Budget& budget,
                                     PatchGrid::Memory& memory) const {
    const ColorSpace space = IsParametric() ? ColorSpace::CreateDeviceGray() : GetBaseColorSpace();
    // At least 1, so that a spent budget still leaves each patch one cell.
    const size_t max_cells = std::clamp<int64_t>(budget.cells, 1, e_max_patch_cells);
    // The root bounds the grid: with 100 cells left there are at most 11 breakpoints each way,
    // thus 10 by 10 cells.
    Breakpoints breakpoints =
        SubdividePatchEdges(patch, ResolveIndexed(space), request,
                            std::min(e_max_breakpoints, static_cast<size_t>(std::sqrt(max_cells)) + 1));

    // A folded patch gets as many rows as columns. If that changes its grid, its colours are not refined.
    const bool is_cut = breakpoints.u.size() > 2 || breakpoints.v.size() > 2;
    const bool is_folded = request.resolve_folds && is_cut && IsFolded(patch);
    const bool is_regridded = is_folded && breakpoints.u.size() != breakpoints.v.size();
    if (is_regridded)
        breakpoints.Equalize();

    PatchGrid grid(patch, breakpoints, max_cells, memory);
    if (!is_regridded)
        grid.RefineByColor(request);
    if (is_folded) {
        const int64_t comparisons = budget.fold_comparisons;
        // Counts down on a copy, so that only what this patch used is taken off the budget, which
        // other threads may have changed meanwhile.
        int64_t left = comparisons;
        ResolveFolds(grid, request, left);
        budget.fold_comparisons -= comparisons - left;
    }

    budget.cells -= grid.GetCells().size();
    GouraudMesh mesh = grid.Triangulate(request);
    mesh.is_parametric = IsParametric();
    return mesh;
}

}  // namespace vnx::PDF::Shd
