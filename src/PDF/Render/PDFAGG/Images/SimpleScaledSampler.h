#pragma once

#include "Common/AlignedBuffer.h"
#include "Common/Matrix2D.h"
#include "PDF/Geometry/PixelBox.h"
#include "PDF/Image/Levels/ImageSlice.h"
#include "PDF/Render/PDFAGG/Images/AxisMapTable.h"

namespace vnx::PDF {

/// For images whose sides run along the device's axes, which is most: rows are combined whole, and then their columns
/// by a table. No pixel is transformed.
class SimpleScaledSampler : public SliceSampler {
public:
    static bool Accepts(const Common::Matrix2D& mtx) { return IsUpright(mtx) || (mtx.m_a == 0 && mtx.m_d == 0); }

    /// `mtx` leads from the pixels of the slice to the device. Only pixels of `box` may be asked for.
    SimpleScaledSampler(const ImageSlice& slice, const Common::Matrix2D& mtx, const PixelBox& box,
                        const SamplingRules& rules);

    void Sample(int x, int y, int length, uint8_t* out, Scratch& scratch) const override;
    bool RepeatsRowAbove(int y) const override { return m_rows.RepeatsPrevious(y); }

private:
    static bool IsUpright(const Common::Matrix2D& mtx) { return mtx.m_b == 0 && mtx.m_c == 0; }

    ImageSlice Transpose(const ImageSlice& slice);
    const uint8_t* CombineRows(int y, size_t begin, size_t end, Scratch& scratch) const;

    Common::AlignedBuffer m_transposed;  ///< Of an image that lies on its side.
    const ImageSlice m_slice;
    const AxisMapTable m_columns, m_rows;
};

}  // namespace vnx::PDF
