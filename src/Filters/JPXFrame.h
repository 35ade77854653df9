#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace vnx::Filters {

/// What a JPEG 2000 file of several images shows first: the first frame of its composition, or of its film.
struct JPXFrame {
    struct Area {
        uint32_t x = 0, y = 0, width = 0, height = 0;
    };
    struct Layer {
        std::vector<uint8_t> file;  ///< A JP2 file of its own.
        Area source;                ///< What is shown of it; all when empty.
        Area target;                ///< Where in the frame; when it has no size, that of the source.
    };

    /// None for a file that is one image and nothing more, and for what can't be read.
    static std::optional<JPXFrame> Read(std::span<const uint8_t> file);

    /// 0 by 0: the frame is its one layer.
    uint32_t width = 0, height = 0;
    std::vector<Layer> layers;  ///< From below.
};

/// The codestream as a JP2 file, with the colour space that goes with its number of channels.
std::vector<uint8_t> WrapCodestream(std::span<const uint8_t> codestream);

}  // namespace vnx::Filters
