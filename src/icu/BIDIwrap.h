#pragma once

#include "Common/UString.h"

namespace vnx::ICU {

/// Turns a line from the order in which it is painted, left to right, into the order in which it is read.
UString TransformInverseBidi(const UString& visual);

}  // namespace vnx::ICU
