#pragma once

#include <cstdint>
#include <string>

#include "SDF/SDFDoc.h"

namespace vnx::SDF {

/// What the caller of a save asks for.
struct SaveRequest {
    /// With `e_incremental`, a save into memory returns the update alone.
    static constexpr uint32_t e_update_only = 0x8000;
    /// With `e_incremental`, a save to a path writes a new file, with the update at its end: also over one that another
    /// program has changed, to which nothing can be appended.
    static constexpr uint32_t e_new_file = 0x4000;

    bool Has(uint32_t flag) const { return (flags & flag) != 0; }

    uint32_t flags;
    Common::ProgressMonitor* progress;
    std::string header;
};

}  // namespace vnx::SDF
