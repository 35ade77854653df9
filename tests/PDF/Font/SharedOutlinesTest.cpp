#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "Common/Exception.h"
#include "PDF/Font/SharedOutlines.h"

namespace vnx::PDF::Fnt {
namespace {

TEST(SharedOutlines, AreLoadedOnceForAllThreads) {
    SharedOutlines outlines;
    std::atomic<int> loads = 0;
    const auto read_all = [&] {
        for (uint32_t code = 0; code < 100; ++code) {
            const auto glyph = outlines.Get(code, [&] {
                ++loads;
                return CachedGlyphOutline{
                    .path = { },
                      .box = { 0, 0, 1.0 * code, 1}
                };
            });
            EXPECT_EQ(glyph->box.x2, code);
        }
    };
    {
        std::vector<std::jthread> readers;
        for (int i = 0; i < 8; ++i)
            readers.emplace_back(read_all);
    }
    EXPECT_EQ(loads, 100);
}

TEST(SharedOutlines, TryAgainAfterAFailureAndKeepWhatIsInUse) {
    SharedOutlines outlines;
    EXPECT_THROW(outlines.Get(0, []() -> CachedGlyphOutline { VNX_THROW("Damaged"); }), Common::Exception);
    const auto first = outlines.Get(0, [] {
        return CachedGlyphOutline{
            .path = { },
              .box = { 0, 0, 5, 5}
        };
    });
    for (uint32_t code = 1; code < 2000; ++code)
        outlines.Get(code, [] { return CachedGlyphOutline(); });
    EXPECT_EQ(first->box.x2, 5);
}

}  // namespace
}  // namespace vnx::PDF::Fnt
