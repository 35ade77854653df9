#pragma once

#include "Common/Exception.h"

namespace vnx::FT {

/// Its error code is FreeType's, or 0 where no call of FreeType failed.
class VNX_API FreeTypeException : public Common::Exception {
public:
    FreeTypeException(std::string_view message, int error, const char* file = __builtin_FILE(),
                      uint32_t line = __builtin_LINE())
        : Exception("FreeType error", line, file, "", message, static_cast<uint32_t>(error)) {}
};

}  // namespace vnx::FT
