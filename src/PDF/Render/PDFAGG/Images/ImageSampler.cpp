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
    return static_cast<int>(std::clamp(std::ldexp(scale, level + 1) - 1, 0.0, 1.0) * 256 + 0.5);
}

std::unique_ptr<SliceSampler> MakeSampler(const CachedImage& image, int level, const Common::Matrix2D& image_mtx,
                                          const PixelBox& box, const SamplingRules& rules) {
    const Common::Matrix2D mtx = image.GetSliceMatrix(level, image_mtx);
    if (SimpleScaledSampler::Accepts(mtx))
        return std::make_unique<SimpleScaledSampler>(image.GetSlice(level), mtx, box, rules);
    return std::make_unique<AffineSampler>(image.GetSlice(level), mtx, rules);
}

}  // namespace

MipLevelRange ChooseMipLevels(double scale, MipLevelRange available, const RenderOptions& options) {
    constexpr double e_rounding = 0.01;  // a page of whole pixels is never quite the size of its scan
    const int level =
        static_cast<int>(std::clamp<double>(e_rounding - std::log2(scale), available.first, available.last));
    const bool blends = options.image_smoothing && !options.high_quality_smoothing && level < available.last &&
                        GetLevelWeight(scale, level) < 252;
    return {level, level + blends};
}

ImageSampler::ImageSampler(const CachedImage& image, const Common::Matrix2D& mtx, const PixelBox& box,
                           bool is_interpolated, const RenderOptions& options) {
    const double scale = image.ComputeScale(mtx);
    const MipLevelRange levels = ChooseMipLevels(scale, image.GetMipLevels(), options);
    const SamplingRules rules{is_interpolated && (options.image_smoothing || options.high_quality_smoothing),
                              options.high_quality_smoothing};
    mp_finer = MakeSampler(image, levels.first, mtx, box, rules);
    m_channels = image.GetSlice(levels.first).channels;
    if (levels.last != levels.first) {
        mp_coarser = MakeSampler(image, levels.last, mtx, box, rules);
        m_finer_weight = GetLevelWeight(scale, levels.first);
    }
}

uint8_t* ImageSampler::Sample(int x, int y, int length, Scratch& scratch) const {
    const size_t size = length * m_channels;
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
