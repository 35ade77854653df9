#pragma once

#include <string>

#include "Common/ByteSpan.h"

namespace vnx::Common {

/// Two digits for each byte: "0AFF".
std::string ToHex(ByteSpan bytes);

}  // namespace vnx::Common
