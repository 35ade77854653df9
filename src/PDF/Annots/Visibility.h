#pragma once

#include "PDF/Annot.h"

namespace vnx::PDF::OCG {
class Context;
}

namespace vnx::PDF::Annots {

/// Whether the annotation's flags and its layer let it show on the screen, or on paper. Without `layers` all are on.
VNX_API bool IsShown(const Annot& annot, const OCG::Context* layers, bool on_paper = false);

/// Whether its flags hide it on the screen and on paper.
VNX_API bool IsNeverShown(const Annot& annot);

/// Without a word on its flags.
VNX_API bool IsInVisibleLayer(const Annot& annot, const OCG::Context* layers);

}  // namespace vnx::PDF::Annots
