#pragma once

namespace vnx::PDF {

/// Callers store these values: never renumber them. `GState` offers them under its own name too.
enum RenderingIntent : int {
    e_absolute_colorimetric,
    e_relative_colorimetric,
    e_saturation,
    e_perceptual,
    e_unknown_intent,  ///< a name that is none of the four
};

}  // namespace vnx::PDF
