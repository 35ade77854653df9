#pragma once

#include "Common/Export.h"

namespace vnx {

/// Starts the library and holds what is set for the whole process.
class VNX_API Corvix {
public:
    /// The first call of every host. Further calls do nothing.
    static void Initialize();
};

}  // namespace vnx
