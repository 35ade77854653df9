#include "Platform/MemoryDevice.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"

namespace vnx::Platform {

void MemoryDevice::BeginPage(int width, int height) {
    const uint64_t size = Common::CheckedProduct(width, height);
    VNX_CHECK(size > 0 && size <= Common::Limits::e_max_page_bitmap_bytes / sizeof(Color), "Bad image dimensions");
    m_page.assign(size, {255, 255, 255});
    m_width = width;
    m_height = height;
}

void MemoryDevice::FillRect(const Area& area, Color color) {
    const uint8_t pixel[] = {color.blue, color.green, color.red};
    MemoryDevice::DrawPixels({pixel, 1, 1, sizeof pixel, e_bgr}, area);
}

int MemoryDevice::DrawPixels(const Pixels& pixels, const Area& area) {
    if (IsCancelled() || pixels.width < 1 || pixels.height < 1)
        return 0;
    const int64_t right = std::min<int64_t>(int64_t{area.x} + area.width, m_width);
    const int64_t bottom = std::min<int64_t>(int64_t{area.y} + area.height, m_height);
    const auto nearest = [](int64_t offset, int64_t from, int64_t to) { return (2 * offset + 1) * to / (2 * from); };

    const int step = pixels.format == e_gray ? 0 : 1;
    for (int64_t y = std::max(area.y, 0); y < bottom; ++y) {
        const uint8_t* row = pixels.data + nearest(y - area.y, area.height, pixels.height) * pixels.stride;
        for (int64_t x = std::max(area.x, 0); x < right; ++x) {
            const uint8_t* pixel = row + nearest(x - area.x, area.width, pixels.width) * pixels.format;
            m_page[y * m_width + x] = {pixel[2 * step], pixel[step], pixel[0]};
        }
    }
    return pixels.height;
}

}  // namespace vnx::Platform
