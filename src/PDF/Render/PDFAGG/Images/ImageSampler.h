#pragma once

#include <memory>

#include "PDF/Geometry/PixelBox.h"
#include "PDF/Image/Levels/CachedImage.h"
#include "PDF/Render/PDFAGG/Images/SliceSampler.h"

namespace vnx::PDF {

struct RenderOptions;

/// The levels, out of `available`, that an image is drawn from under `mtx`.
MipLevelRange ChooseMipLevels(const CachedImage& image, const Common::Matrix2D& mtx, MipLevelRange available,
                              const RenderOptions& options);

/// Computes device pixels from a decoded image. A slanted image is sampled at points, and between the sizes of two
/// levels both are blended. Along the axes the finer level is averaged over each device pixel: that leaves no moire
/// either, and keeps scanned text sharp. Threads may share it.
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
