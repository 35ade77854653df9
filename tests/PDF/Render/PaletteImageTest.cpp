#include <gtest/gtest.h>

#include <filesystem>
#include <numeric>

#include "PDF/Render/PaletteImage.h"

namespace vnx::PDF {
namespace {

TEST(PaletteImage, StartsNoThreads) {
    const auto count_threads = [] {
        return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/task"));
    };
    std::vector<uint8_t> pixels(4 * 100 * 100);
    std::iota(pixels.begin(), pixels.end(), 0);
    const auto before = count_threads();
    QuantizeFinely({pixels.data(), 100, 100, 400});
    EXPECT_EQ(count_threads(), before);
}

}  // namespace
}  // namespace vnx::PDF
