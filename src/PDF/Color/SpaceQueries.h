#pragma once

#include "PDF/Color/ColorSpace.h"

namespace vnx::PDF {

/// The space in which an Indexed one gives its colours. Any other is its own.
inline ColorSpace ResolveIndexed(const ColorSpace& space) {
    return space.GetType() == ColorSpace::e_indexed ? space.GetBaseColorSpace() : space;
}

/// Whether its components are inks with names.
inline bool HasColorants(const ColorSpace& space) {
    return space.GetType() == ColorSpace::e_separation || space.GetType() == ColorSpace::e_device_n;
}

/// Whether the colours of a space, or those of its palette, are the colourant "None", which leaves no mark.
inline bool IsNoColor(const ColorSpace& space) {
    const ColorSpace base = ResolveIndexed(space);
    return HasColorants(base) && base.IsNone();
}

}  // namespace vnx::PDF
