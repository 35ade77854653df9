#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "PDF/RenderingIntent.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

/// An image that stands in the content itself, decoded.
struct InlineImage {
    int width = -1;
    int height = -1;
    int bits_per_component = -1;
    int components = 1;
    bool is_mask = false;
    bool interpolate = false;
    std::optional<RenderingIntent> intent;  ///< none: that of the graphics state
    SDF::Obj* color_space = nullptr;        ///< a resource of the document, or the object below
    std::shared_ptr<SDF::Obj> owned_color_space;
    std::shared_ptr<SDF::Obj> decode;
    std::vector<uint8_t> samples;  ///< rows are padded to whole bytes
};

}  // namespace vnx::PDF
