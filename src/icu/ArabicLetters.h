#pragma once

#include "Common/UString.h"

namespace vnx::ICU {

/// Gives Arabic letters the forms in which they join their neighbours. Lam and alef become one.
UString JoinLetters(const UString& text);
/// The letters that were typed.
UString SeparateLetters(const UString& text);

}  // namespace vnx::ICU
