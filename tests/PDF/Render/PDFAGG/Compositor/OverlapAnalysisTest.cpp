/*
 * Checks that painted pixels report the id of their own element, with ids on both sides of the
 * 16-bit limit.
 */
#include <gtest/gtest.h>

#include "PDF/Render/PDFAGG/Compositor/OverlapAnalysis.h"

namespace vnx::PDF {
namespace {

TEST(OverlapAnalysis, KnowsWhoPaintedAPixelHoweverManyElementsThereAre) {
    const OverlapAnalysis::PaintedPixel opaque{255, 255, 255, false, false};
    std::vector<uint32_t> ids = {5, 65535, 70000};
    OverlapAnalysis analysis({0, 0, 4, 1}, {.get_element_id = [&, next = size_t{0}]() mutable { return ids[next++]; }});
    for (int x = 0; x < 3; ++x) {
        analysis.IncrementZId();
        analysis.NotePixel(x, 0, opaque);
    }
    // Nothing painted the fourth pixel, so the value for no element is expected there.
    ids.push_back(OverlapAnalysis::e_no_element);
    for (int x = 0; x < 4; ++x)
        EXPECT_EQ(analysis.GetElementId(x, 0), ids[x]);
}

}  // namespace
}  // namespace vnx::PDF
