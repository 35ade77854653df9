#pragma once

#include "SDF/Obj.h"

namespace vnx::PDF {

/// Gives a simple font a program of its own, with all letters of its encoding, drawn as they are drawn without it. The
/// encoding and the widths stay. False, and nothing changes, when none of its letters can be drawn.
bool EmbedSimpleFont(SDF::Obj& font_dict);

}  // namespace vnx::PDF
