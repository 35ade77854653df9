#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <cstring>

#include "PDF/View/PDFViewImpl.h"
#include "Support/TextDoc.h"
#include "Support/WaitUntil.h"

namespace vnx::Test {

/// An engine whose host waits for each picture.
struct Viewer {
    explicit Viewer(PDF::PDFDoc* doc = nullptr, int width = 200, int height = 150) {
        engine.SetPartialRenderProc([](void* data) { ++static_cast<Viewer*>(data)->partial_count; }, this);
        engine.SetRenderFinishProc(
            [](void* data, bool cancelled) {
                Viewer& viewer = *static_cast<Viewer*>(data);
                ++(cancelled ? viewer.cancelled_count : viewer.finished_count);
            },
            this);
        engine.SetDoc(doc);
        engine.OnSize(width, height);
    }

    void Wait() {
        EXPECT_TRUE(WaitUntil([&] { return engine.IsFinishedRendering(); }));
    }

    /// Blue, green, red, alpha of all pixels, once the view is complete.
    std::vector<uint8_t> GetPicture() {
        Wait();
        const uint8_t* const pixels = engine.GetBuffer();
        return pixels ? std::vector(pixels, pixels + 4 * engine.GetBufferWidth() * engine.GetBufferHeight())
                      : std::vector<uint8_t>();
    }

    /// As 0xRRGGBB.
    uint32_t GetPixel(int x, int y) {
        Wait();
        const uint8_t* const pixel = engine.GetBuffer() + 4 * (y * engine.GetBufferWidth() + x);
        return pixel[2] << 16 | pixel[1] << 8 | pixel[0];
    }

    /// How many pixels a complete drawing would change, by more than rounding does.
    int CountStalePixels() {
        const std::vector<uint8_t> shown = GetPicture();
        engine.Update();
        const std::vector<uint8_t> fresh = GetPicture();
        int count = 0;
        for (size_t i = 0; i < fresh.size(); i += 4)
            count += std::abs(shown[i] - fresh[i]) > 2 || std::abs(shown[i + 1] - fresh[i + 1]) > 2 ||
                     std::abs(shown[i + 2] - fresh[i + 2]) > 2;
        return count;
    }

    std::atomic<int> partial_count = 0, finished_count = 0, cancelled_count = 0;
    PDF::PDFViewImpl engine;  // its threads end first
};

}  // namespace vnx::Test
