#include "DotNet/Bridges.h"

#include <algorithm>

#include "Common/TextEncodings.h"

namespace vnx::DotNet {

std::string ToWindows1252(const UString& text) {
    std::string bytes;
    for (const char16_t unit : text) {
        int code = unit < 0x80 ? unit : 0x80;
        while (code < 0x100 && unit >= 0x80 && Uni::Win1252_to_CodePoint(static_cast<uint8_t>(code)) != unit)
            ++code;
        bytes += code < 0x100 ? static_cast<char>(code) : '?';
    }
    return bytes;
}

void Rasterizer::Draw(const PDF::Page& page, std::span<uint8_t> buffer, int width, int height, int stride,
                      int num_comps, bool demult, const Common::Matrix2D* device_mtx, const PDF::Rect* clip) {
    VNX_CHECK(width > 0 && height > 0 && (num_comps == 4 || num_comps == 5), "Bad size or number of components");
    const int64_t row = int64_t{width} * num_comps, step = stride ? std::abs(int64_t{stride}) : row;
    VNX_CHECK(step >= row, "The stride is smaller than a row");
    VNX_CHECK(step <= static_cast<int64_t>(buffer.size()) / height, "The buffer is too small");
    std::ranges::fill(buffer, 0);
    Rasterize(page, buffer.data(), width, height, stride, num_comps, demult,
              device_mtx ? *device_mtx : Common::Matrix2D(), clip, nullptr, &is_cancelled);
    is_cancelled = false;
}

}  // namespace vnx::DotNet
