#pragma once

#include <memory>

#include "PDF/Image/CachedImage.h"
#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"
#include "PDF/Render/PDFAGG/Images/SliceSampler.h"

namespace vnx::PDF {

struct RenderOptions;

/// The levels, out of `available`, that an image is drawn from at `scale` device pixels for each of its own.
MipLevelRange ChooseMipLevels(double scale, MipLevelRange available, const RenderOptions& options);

/// Computes device pixels from a decoded image. Between the sizes of two levels it blends both, so that nothing jumps
/// while one zooms. Threads may share it.
class ImageSampler {
public:
    struct Scratch {
        SliceSampler::Scratch slice;
        std::vector<uint8_t> finer, coarser;
    };

    /// `mtx` leads from the image's unit square to the device. Only pixels of `box` may be asked for.
    ImageSampler(const CachedImage& image, const Common::Matrix2D& mtx, const PixelBox& box, bool is_interpolated,
                 const RenderOptions& options);

    /// `length` pixels from (x, y) with the channels of the levels, in the scratch.
    uint8_t* Sample(int x, int y, int length, Scratch& scratch) const;
    bool RepeatsRowAbove(int y) const { return !mp_coarser && mp_finer->RepeatsRowAbove(y); }

private:
    std::unique_ptr<SliceSampler> mp_finer, mp_coarser;
    int m_finer_weight = 256;
    size_t m_channels;
};

}  // namespace vnx::PDF
