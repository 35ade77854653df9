#pragma once

#include <memory>

#include "PDF/Image/Converters/PixelFormat.h"
#include "PDF/Image/Converters/SampleRows.h"

namespace vnx::PDF {

/// Turns rows of packed samples into pixels.
class RowConverter {
public:
    /// Both must outlive the converter. `pixel_count` is that of the image, and tells which tables pay.
    static std::unique_ptr<RowConverter> Create(const PixelFormat& format, const SampleRows& rows, size_t pixel_count);
    virtual ~RowConverter() = default;

    /// The first `count` pixels of a row.
    virtual void Convert(const uint8_t* row, size_t count, uint8_t* out) = 0;

    /// Whether the image goes on with zeros when its data ends too soon.
    virtual bool PadsMissingSamples() const = 0;
};

}  // namespace vnx::PDF
