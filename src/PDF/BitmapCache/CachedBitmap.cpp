#include "PDF/BitmapCache/CachedBitmap.h"

namespace vnx::PDF {

bool CachedBitmap::HasSoundSize() const {
    constexpr uint64_t e_max_bytes = 1 << 30;
    return width > 0 && height > 0 && bytes_per_pixel > 0 && stride >= uint64_t{width} * bytes_per_pixel &&
           GetPixelBytes() <= e_max_bytes && (is_compressed || data.size() >= GetPixelBytes());
}

}  // namespace vnx::PDF
