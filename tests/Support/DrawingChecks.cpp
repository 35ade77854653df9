/*
 * Lists a document's damage notes and compares sampled pixels of a drawn page with expected
 * shades.
 */
#include "Support/DrawingChecks.h"

#include <gtest/gtest.h>

#include <cmath>

#include "SDF/Damage.h"
#include "Support/DocChecks.h"

namespace vnx::Test {

std::string NotesOf(const PDF::PDFDoc& doc) {
    std::string notes;
    for (const SDF::DamageNote& note : SDF::GetDamageNotes(doc.GetSDFDoc()))
        notes += note.ToString() + '\n';
    return notes;
}

void ExpectShades(const std::string& what, const std::string& path, std::initializer_list<Shade> shades, int page) {
    const std::string pixels = PeerPixels(path, page);
    // The pixels come without a width, so it is taken from their count: 10000 bytes make a side of
    // 100.
    const int side = static_cast<int>(std::sqrt(pixels.size()));
    ASSERT_TRUE(side > 0 && pixels.size() == size_t(side * side)) << what;
    for (const Shade& shade : shades) {
        const auto pixel = static_cast<uint8_t>(pixels[shade.y * side / 100 * side + shade.x * side / 100]);
        // Rounds to tenths: a pixel of 128 gives 5.02, so brightness 5.
        EXPECT_EQ(std::lround(pixel * 10 / 255.0), shade.brightness) << what << " at " << shade.x << ", " << shade.y;
    }
}

}  // namespace vnx::Test
