#pragma once

#include <cstdint>
#include <string>

#include "SDF/SDFDoc.h"

namespace vnx::SDF {

/// What the caller of a save asks for.
struct SaveRequest {
    /// With `e_incremental`, a save into memory returns the update alone.
    static constexpr uint32_t e_update_only = 0x8000;

    bool Has(uint32_t flag) const { return (flags & flag) != 0; }

    uint32_t flags;
    Common::ProgressMonitor* progress;
    std::string header;
};

}  // namespace vnx::SDF
