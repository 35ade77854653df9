#pragma once

#include <algorithm>
#include <string_view>

namespace vnx::PDF {

/// Callers store these values: never renumber them. `GState` offers them under its own name too.
enum RenderingIntent : int {
    e_absolute_colorimetric,
    e_relative_colorimetric,
    e_saturation,
    e_perceptual,
    e_unknown_intent,  ///< a name that is none of the four
};

/// In the order of the enumeration.
inline constexpr const char* rendering_intent_names[] = {"AbsoluteColorimetric", "RelativeColorimetric", "Saturation",
                                                         "Perceptual"};

constexpr RenderingIntent FindRenderingIntent(std::string_view name) {
    return static_cast<RenderingIntent>(std::ranges::find(rendering_intent_names, name) - rendering_intent_names);
}

}  // namespace vnx::PDF
