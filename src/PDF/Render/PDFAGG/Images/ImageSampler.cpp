/*
 * Picks the mip levels an image is drawn from and computes runs of device pixels from them. The
 * constructor settles on one level or two neighbouring ones and builds a sampler for each. Sample
 * fills the caller's scratch from the finer one and mixes in the coarser, if there is one, by a
 * weight fixed at construction.
 */
#include "PDF/Render/PDFAGG/Images/ImageSampler.h"

#include <algorithm>
#include <cmath>

#include "PDF/Render/PDFAGG/Images/AffineSampler.h"
#include "PDF/Render/PDFAGG/Images/SimpleScaledSampler.h"
#include "PDF/Render/PDFAGG/RenderOptions.h"

namespace vnx::PDF {
namespace {

/// Of 256: all at the level's own size, nothing at half of it.
int GetLevelWeight(double scale, int level) {
    // At level 0 a scale of 1 gives 256, 0.75 gives 128, and 0.5 gives 0.
    return static_cast<int>(std::clamp(std::ldexp(scale, level + 1) - 1, 0.0, 1.0) * 256 + 0.5);
}

/// `weight` of 256 parts from `a`, the rest from `b`. `out` may be `a`.
void LerpRows(int weight, const uint8_t* a, const uint8_t* b, size_t size, uint8_t* out) {
    // The largest sum is 255 * 256 + 128 = 65408, so 16 bits hold it.
    const uint16_t of_a = static_cast<uint16_t>(weight), of_b = static_cast<uint16_t>(256 - weight);
    for (size_t i = 0; i < size; ++i)
        out[i] = static_cast<uint8_t>(static_cast<uint16_t>(a[i] * of_a + b[i] * of_b + 128) >> 8);
}

std::unique_ptr<SliceSampler> MakeSampler(const CachedImage& image, int level, const Common::Matrix2D& image_mtx,
                                          const PixelBox& box, const SamplingRules& rules) {
    const Common::Matrix2D mtx = image.GetSliceMatrix(level, image_mtx);
    if (SimpleScaledSampler::Accepts(mtx))
        return std::make_unique<SimpleScaledSampler>(image.GetSlice(level), mtx, box, rules);
    return std::make_unique<AffineSampler>(image.GetSlice(level), mtx, rules);
}

}  // namespace

MipLevelRange ChooseMipLevels(const CachedImage& image, const Common::Matrix2D& mtx, MipLevelRange available,
                              const RenderOptions& options) {
    const double scale = image.ComputeScale(mtx);
    constexpr double e_rounding = 0.01;  // a page of whole pixels is never quite the size of its scan
    // The cast cuts down to the finer neighbour: a scale of 0.3 gives about 1.75 and so level 1.
    // Clamping comes first, since a scale of 0 gives infinity, which has no integer value.
    const int level =
        static_cast<int>(std::clamp<double>(e_rounding - std::log2(scale), available.first, available.last));
    // At a scale of 0.3, level 1 weighs 51 of 256, so level 2 is needed as well. With a weight of
    // 256 it would add nothing.
    const bool blends = options.image_smoothing && !options.hq_image_resampling && level < available.last &&
                        !SimpleScaledSampler::Accepts(mtx) && GetLevelWeight(scale, level) < 256;
    return {level, level + blends};
}

ImageSampler::ImageSampler(const CachedImage& image, const Common::Matrix2D& mtx, const PixelBox& box,
                           bool is_interpolated, const RenderOptions& options) {
    const MipLevelRange levels = ChooseMipLevels(image, mtx, image.GetMipLevels(), options);
    const SamplingRules rules{is_interpolated && (options.image_smoothing || options.hq_image_resampling),
                              options.hq_image_resampling};
    mp_finer = MakeSampler(image, levels.first, mtx, box, rules);
    m_channels = image.GetSlice(levels.first).channels;
    if (levels.last != levels.first) {
        mp_coarser = MakeSampler(image, levels.last, mtx, box, rules);
        m_finer_weight = GetLevelWeight(image.ComputeScale(mtx), levels.first);
    }
}

uint8_t* ImageSampler::Sample(int x, int y, int length, Scratch& scratch) const {
    const size_t size = length * m_channels;
    // The buffer never shrinks, so a reused scratch soon stops allocating. The result lasts until
    // the scratch is used again.
    scratch.finer.resize(std::max(size, scratch.finer.size()));
    mp_finer->Sample(x, y, length, scratch.finer.data(), scratch.slice);
    if (mp_coarser) {
        scratch.coarser.resize(scratch.finer.size());
        mp_coarser->Sample(x, y, length, scratch.coarser.data(), scratch.slice);
        LerpRows(m_finer_weight, scratch.finer.data(), scratch.coarser.data(), size, scratch.finer.data());
    }
    return scratch.finer.data();
}

}  // namespace vnx::PDF
