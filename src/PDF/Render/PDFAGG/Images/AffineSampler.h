#pragma once

#include "Common/Matrix2D.h"
#include "PDF/Image/Levels/ImageSlice.h"
#include "PDF/Render/PDFAGG/Images/SliceSampler.h"

namespace vnx::PDF {

/// For turned and slanted images: the centre of each device pixel is led back into the image.
class AffineSampler : public SliceSampler {
public:
    /// `mtx` leads from the pixels of the slice to the device.
    AffineSampler(const ImageSlice& slice, const Common::Matrix2D& mtx, const SamplingRules& rules);

    void Sample(int x, int y, int length, uint8_t* out, Scratch& scratch) const override;

private:
    /// In the image, counted from the centre of its first pixel, and held within the centres of its last.
    Point Locate(int x, int y) const;
    void SampleNearest(Point at, auto channels, uint8_t* out) const;
    void SampleBilinear(Point at, auto channels, uint8_t* out) const;
    void Resample(Point at, auto channels, uint8_t* out) const;

    const ImageSlice m_slice;
    const Common::Matrix2D m_inverse;
    double m_x_radius, m_y_radius;
};

}  // namespace vnx::PDF
