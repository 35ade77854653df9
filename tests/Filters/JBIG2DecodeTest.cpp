#include "Filters/JBIG2/ArithmeticEncoder.h"
#include "Filters/JBIG2/Bitmap.h"
#include "Filters/JBIG2/HuffmanTable.h"
#include "Filters/JBIG2Decode.h"
#include "Support/Bytes.h"
#include "Support/Expect.h"

namespace vnx::Filters {
namespace {

using namespace Test;

std::string Words(std::initializer_list<int64_t> values) {
    std::string bytes;
    for (const int64_t value : values)
        bytes += Bytes({int(value >> 24), int(value >> 16), int(value >> 8), int(value)});
    return bytes;
}

std::string Segment(int number, int type, const std::string& referred, const std::string& data) {
    return Words({number}) + Bytes({type, int(referred.size()) << 5}) + referred + "\1" + Words({int(data.size())}) +
           data;
}

const std::string page = Segment(9, 48, "", Words({8, 2, 0, 0}) + Bytes({0, 0, 0}));
const std::string whole_page = Words({8, 2, 0, 0}) + '\0';
/// Fax codes for two rows that are half white, half black.
const std::string halves = Bits("001 1011 011  1 1");

std::string Decode(std::string_view data, std::string_view globals = "", uint32_t width = 8, uint32_t height = 2) {
    JBIG2Decode decoder(Input(data), Input(globals), width, height);
    return ReadText(decoder);
}

TEST(JBIG2Decode, FitsThePageIntoTheImage) {
    const std::string data = page + Segment(1, 38, "", whole_page + "\1" + halves);
    EXPECT_EQ(Decode(data, "\n", 8, 1), "\xF0");
    EXPECT_EQ(Decode(data, "", 10, 3), "\xF0\xFF\xF0\xFF\xFF\xFF");
    EXPECT_EQ(Decode("not a segment at all"), "\xFF\xFF");
    EXPECT_FAILS(Decode(data, "", 0, 2), "An error occurred while decoding JBIG2 stream");
    EXPECT_FAILS(Decode(data, "", 1 << 20, 1 << 30), "maximum size");
}

TEST(JBIG2Decode, DrawsHuffmanCodedTextWithGlobalSymbols) {
    // One class of height 2, with the widths 2 and 3, stored plainly; none is left out, two are exported.
    const std::string symbols = Bytes({0, 1}) + Words({2, 2}) + Bits("10  110 10 111111  00000") +
                                Bits("11 101 000  01 010 000") + Bits("00000 00010");
    // Both have a prefix of one bit. In one strip: the second symbol at 0, and the first two pixels behind it.
    const std::string id_table = Bits("0000 0001" + std::string(33 * 4, '0') + "0 0");
    const std::string text =
        whole_page + Bytes({0, 0x11, 0, 0}) + Words({2}) + id_table + Bits("0 0  00 0000000  1  111010  0  01");
    EXPECT_EQ(Decode(page + Segment(1, 6, Bytes({0}), text), Segment(0, 0, "", symbols)),
              Bytes({~0b10100110, ~0b01000010}));
}

TEST(JBIG2Decode, DrawsAHalftone) {
    const std::string patterns = Bytes({1, 4, 2}) + Words({1}) + halves;  // a white one and a black one
    const std::string black_then_white = Bits("001 00110101 010 1");
    const std::string grid = whole_page + "\1" + Words({2, 1, 0, 0}) + Bytes({4, 0, 0, 0}) + black_then_white;
    EXPECT_EQ(Decode(page + Segment(1, 16, "", patterns) + Segment(2, 22, "\1", grid)), "\x0F\x0F");
}

TEST(JBIG2Decode, ReadsTwelveAdaptivePixels) {
    BilevelImage image(40, 30);
    for (size_t i = 0; i < image.pixels.size(); ++i)
        image.pixels[i] = i * i / 7 % 5 == 0;
    ArithmeticEncoder encoder;
    encoder.EncodeBitmap(image);
    const std::vector<uint8_t> pixels = encoder.Finish();

    // In any order they are the same neighbours, and only the names of the contexts change.
    const std::string neighbours = Bytes({-3, -1, -2, 0, 0,  -2, -2, -1, -1, -2, 1,  -2,  //
                                          2,  -1, -3, 0, -4, 0,  2,  -2, 3,  -1, -2, -2});
    const std::string area = Words({40, 30, 0, 0}) + '\0';
    const std::string decoded =
        Decode(Segment(9, 48, "", Words({40, 30, 0, 0}) + Bytes({0, 0, 0})) +
                   Segment(1, 38, "", area + "\x10" + neighbours + std::string(pixels.begin(), pixels.end())),
               "", 40, 30);
    for (size_t i = 0; i < image.pixels.size(); ++i)
        ASSERT_EQ(decoded[i / 8] >> (7 - i % 8) & 1, 1 - image.pixels[i]) << i;
}

TEST(JBIG2Decode, PassesOverSegmentsThatAskTooMuch) {
    const std::string huge_region = Segment(1, 38, "", Words({1 << 20, 1 << 20, 0, 0}) + std::string(10, 0));
    const std::string endless_symbols = Segment(2, 0, "", std::string(10, 0) + Words({0, 0xFFFFFFFF}));
    EXPECT_EQ(Decode(page + huge_region + endless_symbols + Segment(3, 38, "", whole_page + "\1" + halves)),
              "\xF0\xF0");

    // It would fit into memory, take seconds, and replace the page.
    const std::string slow_region = Segment(4, 38, "", Words({1 << 15, 1 << 14, 0, 0}) + "\4" + std::string(9, 0));
    EXPECT_EQ(Decode(page + Segment(3, 38, "", whole_page + "\1" + halves) + slow_region), "\xF0\xF0");
}

TEST(JBIG2Decode, WideBitmapsWithoutRowsAreNotFree) {
    JBIG2::Budget budget(1 << 20);
    EXPECT_FAILS(JBIG2::Bitmap(1 << 27, 0, budget), "An error occurred while decoding JBIG2 stream");
}

TEST(JBIG2Decode, EveryStandardTableHasACodeForAnyBits) {
    for (int table = 1; table <= 15; ++table)
        for (int bits = 0; bits < 512; ++bits) {
            const std::string data = Bytes({bits >> 1, bits << 7, 0, 0, 0, 0});
            JBIG2::BitInput input(AsBytes(data));
            ASSERT_NO_THROW(JBIG2::HuffmanTable::Standard(table).Decode(input)) << table;
        }
}

TEST(JBIG2Decode, BitmapsCombineAtAnyOffset) {
    JBIG2::Budget budget(1 << 20);
    JBIG2::Bitmap source(19, 1, budget);
    for (const int x : {0, 3, 4, 9, 18})
        source.SetBlack(x, 0);
    for (int offset = -20; offset < 30; ++offset) {
        JBIG2::Bitmap target(27, 1, budget, true);
        target.Combine(source, offset, 0, JBIG2::e_replace, budget);
        for (int x = 0; x < 27; ++x)
            ASSERT_EQ(target.Get(x, 0), x < offset || x >= offset + 19 ? 1 : source.Get(x - offset, 0)) << offset;
    }
}

}  // namespace
}  // namespace vnx::Filters
