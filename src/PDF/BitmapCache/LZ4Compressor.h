#pragma once

#include "PDF/BitmapCache/CachedBitmap.h"

namespace vnx::PDF {

/// Turns a bitmap into its stored form and back, in place.
class BitmapCompressor {
public:
    virtual ~BitmapCompressor() = default;

    virtual void Compress(CachedBitmap& bitmap) const = 0;
    /// Damaged data leaves an empty bitmap.
    virtual void Decompress(CachedBitmap& bitmap) const = 0;
};

/// One LZ4 block behind the magic number of LZ4's legacy format.
class LZ4Compressor : public BitmapCompressor {
public:
    void Compress(CachedBitmap& bitmap) const override;
    void Decompress(CachedBitmap& bitmap) const override;
};

}  // namespace vnx::PDF
