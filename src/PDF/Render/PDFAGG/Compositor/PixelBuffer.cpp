/*
 * Multiplies a row of values by a soft mask that has bytes for one box only, in three runs:
 * before, inside and after the box.
 */
#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"

#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {

void MaskView::ScaleRow(uint8_t* values, int x, int y, int length) const {
    const PixelBox inside = bytes.box.Intersection({x, y, x + length, y + 1});
    // Without overlap both bounds equal `length`, so the first loop scales everything by `outside`
    // and the null `mask` is never read.
    const int from = inside.IsEmpty() ? length : inside.x1 - x;
    const int to = inside.IsEmpty() ? length : inside.x2 - x;
    const uint8_t* mask = inside.IsEmpty() ? nullptr : bytes.At(inside.x1, y);
    const uint8_t rest = outside;

    for (int i = 0; i < from; ++i)
        values[i] = Mul255(values[i], rest);
    for (int i = from; i < to; ++i)
        values[i] = Mul255(values[i], mask[i - from]);
    for (int i = to; i < length; ++i)
        values[i] = Mul255(values[i], rest);
}

}  // namespace vnx::PDF
