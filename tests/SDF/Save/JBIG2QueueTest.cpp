/*
 * Checks that images listed in a document's JBIG2Queue come out of a save as much smaller JBIG2
 * streams with the same pixels. Synthetic one-bit scans become image objects, the queue is filled
 * by hand, and the save comes before the checks. These look at the objects in memory, and the
 * first test also has pdfimages extract the pictures from the written file.
 */
#include <random>

#include "SDF/DocImpl.h"
#include "SDF/Save/JBIG2Queue.h"
#include "SaveSupport.h"

namespace vnx::SDF {
namespace {

using namespace vnx::Test;

constexpr int e_width = 403, e_height = 300, e_row_bytes = 51;

/// A rule across the page, lines of `letter_count` different letters, and dust. Black is 0.
std::string MakeScan(unsigned letter_count, unsigned seed) {
    // Starts all white, padding included; ink() then clears single bits, so x = 10 clears 0x20 in
    // the row's second byte.
    std::string scan(e_row_bytes * e_height, '\xFF');
    const auto ink = [&](int x, int y) { scan[y * e_row_bytes + x / 8] &= ~(0x80 >> x % 8); };
    std::minstd_rand random(seed);
    for (int x = 0; x < e_width; ++x)
        ink(x, 0);
    for (int top = 5; letter_count > 0 && top < e_height - 20; top += 20) {
        for (int left = 3; left < e_width - 12; left += 12) {
            const unsigned letter = random() % letter_count;
            // Seeding by letter repeats the same strokes wherever a letter recurs. The 1 is added
            // because this generator treats seed 0 as seed 1, which would give letters 0 and 1
            // equal strokes.
            std::minstd_rand strokes(letter + 1);
            for (unsigned y = 0; y < 10 + letter % 4; ++y)
                for (unsigned x = 0, length = 1 + strokes() % 9; x < length; ++x)
                    ink(left + x, top + y);
        }
    }
    for (int speck = 0; letter_count > 1 && speck < 40; ++speck)
        ink(random() % e_width, random() % e_height);
    return scan;
}

std::string ImageObject(const std::string& scan) {
    return Stream("/Subtype /Image /Width 403 /Height 300 /BitsPerComponent 1 /ColorSpace /DeviceGray", scan);
}

/// The bits that fill up each row are not part of the picture.
std::string WithoutPadding(std::string scan) {
    // A row has 51 * 8 = 408 bits for 403 pixels, so the low five bits of its last byte are spare.
    // MakeScan leaves them set.
    for (size_t i = e_row_bytes - 1; i < scan.size(); i += e_row_bytes)
        scan[i] |= 0x1F;
    return scan;
}

TEST(JBIG2Queue, EncodesWithoutLoss) {
    const TempFolder folder;
    for (const unsigned letter_count : {0, 1, 30}) {
        const std::string scans[] = {MakeScan(letter_count, 1), MakeScan(letter_count, 2)};
        const auto doc = MakeSDFDoc(
            OnePage("/A Do /B Do", "/XObject <</A 5 0 R /B 6 0 R>>", {ImageObject(scans[0]), ImageObject(scans[1])}));
        JBIG2Queue::Of(doc->GetImpl()) = {
            {doc->GetObj(5),         doc->GetObj(6)},
            2, 0.85, {                      }
        };
        const std::string path = SaveAs(*doc, folder / "out.pdf");

        EXPECT_EQ(RunProgram({"pdfimages", path, folder / "image"}).errors, "");
        for (const int i : {0, 1}) {
            const Obj* image = doc->GetObj(5 + i);
            EXPECT_EQ(image->FindName("Filter"), "JBIG2Decode");
            EXPECT_LT(image->GetRawStreamLength(), scans[i].size() / 10);
            EXPECT_TRUE(WithoutPadding(AsText(ReadDecodedStream(*image))) == scans[i]) << letter_count;

            std::string theirs = ReadFile(folder / ("image-00" + std::to_string(i) + ".pbm"));
            // Keeping the last 15300 bytes drops the PBM header. PBM stores black as 1, hence the
            // inversion that follows.
            theirs.erase(0, theirs.size() - scans[i].size());
            std::ranges::transform(theirs, theirs.begin(), std::bit_not<char>());
            EXPECT_TRUE(WithoutPadding(theirs) == scans[i]) << letter_count;
        }
    }
}

TEST(JBIG2Queue, KeepsTheSmallerEncodingAndSkipsWhatWasFreed) {
    const std::string image = ImageObject(MakeScan(3, 1));
    const auto doc = MakeSDFDoc({"/A 2 0 R /B 4 0 R", image, Stream("", "tiny"), image, image, image});
    // Image 2 is paired with a four-byte stream and image 4 with a plain copy of itself. After the
    // save 2 has the four-byte length, while 4 is encoded and 5 is free.
    JBIG2Queue::Of(doc->GetImpl()) = {
        {doc->GetObj(2), doc->GetObj(4),     doc->GetObj(6)},
        1,
        0.85,
        {{doc->GetObj(2), doc->GetObj(3)},              {doc->GetObj(4), doc->GetObj(5)}}
    };
    // Freed while still queued, so the save meets an entry whose object is gone.
    doc->GetImpl().FreeObj(doc->GetObj(6));
    SaveToText(*doc);
    EXPECT_EQ(doc->GetObj(2)->GetRawStreamLength(), 4u);
    EXPECT_EQ(doc->GetObj(4)->FindName("Filter"), "JBIG2Decode");
    EXPECT_TRUE(doc->GetObj(5)->IsFree());
}

}  // namespace
}  // namespace vnx::SDF
