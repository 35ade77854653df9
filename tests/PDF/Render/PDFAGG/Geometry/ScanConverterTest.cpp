#include <gtest/gtest.h>

#include <map>
#include <random>

#include "PDF/Render/PDFAGG/Geometry/ScanConverter.h"

namespace vnx::PDF {
namespace {

std::map<std::pair<int, int>, int> GetCoverage(ScanConverter& shape) {
    std::map<std::pair<int, int>, int> coverage;
    shape.Rewind();
    for (CoverRow row; shape.NextRow(row);)
        for (const CoverSpan& span : row.spans)
            for (int i = 0; i < span.length; ++i)
                coverage[{span.x + i, row.y}] = span.covers ? span.covers[i] : span.cover;
    return coverage;
}

TEST(ScanConverter, CoversTheSameWhenItsCellsOutgrowTheClipBox) {
    const auto scribble = [](const CommonRect& clip_box) {
        ScanConverter shape;
        shape.Reset(clip_box, ScanConverter::e_even_odd);
        std::minstd_rand random;
        for (int i = 0; i < 3000; ++i)
            shape.LineTo(random() % 10'001 / 100.0 - 20, random() % 10'001 / 100.0 + 7);
        EXPECT_GT(shape.GetCellCount(), 100'000);
        const auto coverage = GetCoverage(shape);
        EXPECT_TRUE(coverage == GetCoverage(shape)) << "swept again";

        shape.AddQuad({0, 10, 2, 10, 2, 11, 0, 11});
        EXPECT_EQ(GetCoverage(shape).size(), 2) << "the next shape";
        return coverage;
    };
    EXPECT_TRUE(scribble({-20, 7, 80, 107}) == scribble({-5000, -5000, 5000, 5000}));
}

}  // namespace
}  // namespace vnx::PDF
