#pragma once

#include "PDF/Annots/Markup.h"
#include "PDF/ElementBuilder.h"

namespace vnx::PDF::Annots {

/// The appearance of a square or a circle, which `trace` inscribes in a normalised box.
void WriteShapeAppearance(Markup shape, void (*trace)(ElementBuilder& path, const CommonRect& box));

}  // namespace vnx::PDF::Annots
