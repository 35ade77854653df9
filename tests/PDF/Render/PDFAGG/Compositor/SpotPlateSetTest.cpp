#include <gtest/gtest.h>

#include "Common/Limits.h"
#include "PDF/Render/PDFAGG/Compositor/SpotPlateSet.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(SpotPlateSet, HoldsSoManyPlatesAndNoMore) {
    const auto doc = MakeDoc(OnePage("", "", {Stream("/FunctionType 4 /Domain [0 1] /Range [0 1]", "{}")}));
    const auto separation = [&](const std::string& name) {
        SDF::Obj* space = doc->GetSDFDoc().CreateIndirectArray();
        space->PushBackName("Separation");
        space->PushBackName(name);
        space->PushBackName("DeviceGray");
        space->PushBack(doc->GetSDFDoc().GetObj(5));
        return ColorSpace(space);
    };
    std::vector<uint8_t> pixel(5);
    SpotPlateSet plates(PixelBuffer::Over(pixel.data(), 1, 1, 0, 5));
    for (uint64_t i = 0; i < Common::Limits::e_max_spot_plates; ++i) {
        const ColorSpace space = separation("Ink" + std::to_string(i));
        ASSERT_TRUE(plates.CanHold(space)) << i;
        plates.SetupSpotPlates(space);
    }
    EXPECT_FALSE(plates.CanHold(separation("One more")));
    EXPECT_TRUE(plates.CanHold(separation("Ink7")));
    EXPECT_TRUE(plates.CanHold(separation("None")));
}

}  // namespace
}  // namespace vnx::PDF
