#include "PDF/BitmapCache/LZ4Compressor.h"

#include <lz4.h>

#include "Common/Exception.h"

namespace vnx::PDF {
namespace {

constexpr uint8_t e_magic[] = {0x02, 0x21, 0x4C, 0x18};
/// No block expands more.
constexpr uint64_t e_max_ratio = 255;

char* AsChars(uint8_t* bytes) { return reinterpret_cast<char*>(bytes); }

}  // namespace

void LZ4Compressor::Compress(CachedBitmap& bitmap) const {
    VNX_CHECK(!bitmap.is_compressed && bitmap.HasSoundSize(), "Bad image dimensions");
    const auto size = static_cast<int>(bitmap.GetPixelBytes());
    const int room = LZ4_compressBound(size);
    std::vector<uint8_t> stored(std::begin(e_magic), std::end(e_magic));
    stored.resize(sizeof e_magic + room);
    stored.resize(sizeof e_magic +
                  LZ4_compress_default(AsChars(bitmap.data.data()), AsChars(&stored[sizeof e_magic]), size, room));
    bitmap.data = std::move(stored);
    bitmap.is_compressed = true;
}

void LZ4Compressor::Decompress(CachedBitmap& bitmap) const {
    const uint64_t stored_size = bitmap.data.size();
    if (!bitmap.HasSoundSize() || stored_size <= sizeof e_magic || stored_size > INT32_MAX ||
        bitmap.GetPixelBytes() > e_max_ratio * stored_size) {
        bitmap = {};
        return;
    }
    std::vector<uint8_t> pixels(bitmap.GetPixelBytes());
    const int size =
        LZ4_decompress_safe(AsChars(&bitmap.data[sizeof e_magic]), AsChars(pixels.data()),
                            static_cast<int>(stored_size - sizeof e_magic), static_cast<int>(pixels.size()));
    bitmap.data = std::move(pixels);
    bitmap.is_compressed = false;
    if (size != std::ssize(bitmap.data))
        bitmap = {};
}

}  // namespace vnx::PDF
