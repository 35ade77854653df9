#include "Filters/CCITTFaxDecode.h"
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/Repeated.h"

namespace vnx::Filters {
namespace {

using namespace Test;

const std::string eol = " 000000000001 ";
const std::string white_8 = " 10011 ";
const std::string white_4_black_4 = " 1011 011 ";

TEST(CCITTFaxDecode, ReadsEveryRunLengthAsAnotherProgramWritesIt) {
    constexpr int width = 5400, height = 900;
    std::string picture(width / 8 * height, 0);
    const std::string noise = Noise(picture.size());
    for (int y = 0; y < height; ++y) {
        const int start = y * 3 % 2700, end = start + y * 37 % 2700;
        for (int x = 0; x < width; ++x)
            picture[y * width / 8 + x / 8] |=
                (y % 9 > 6 ? noise[y * width / 8 + x / 8] >> x % 8 / 2 & 1 : x >= start && x < end) << (7 - x % 8);
    }
    const struct {
        const char* options;
        int k;
        bool is_aligned;
    } cases[] = {
        {"compression='group4'",                    -1, false},
        {"compression='group3'",                    0,  false},
        {"compression='group3', tiffinfo={292: 5}", 4,  true },
        {"compression='tiff_ccitt'",                0,  true },
    };
    for (const auto& c : cases) {
        const std::string coded = Python(
            std::string("file = written(Image.frombytes('1', (5400, 900), data), 'TIFF', strip_size=len(data), ") +
                c.options + ")\ntags = read(file).tag\nout(file[tags[273][0]:][:tags[279][0]])",
            picture);
        EXPECT_TRUE(Decoded<CCITTFaxDecode>(coded, c.k, false, c.is_aligned, width, 0, true, true) == picture)
            << c.options;
    }
}

TEST(CCITTFaxDecode, FramesAndRepairsRows) {
    const std::string invalid = " 0000000011 ";
    const struct {
        const char* what;
        std::string bits;
        int k, tolerated;
        std::string rows;
    } cases[] = {
  // clang-format off
        {"white against the imaginary row", "1 1" + eol + eol + "1", -1, 0, "\xFF\xFF"},
        {"return to control", eol + "1" + white_8 + eol + "1" + eol + "1" + white_8, 1, 0, "\xFF"},
        {"an early end of line is the last row", eol + "0111 11" + eol + white_8, 0, 0, "\xCF"},
        {"going on after invalid codes", invalid + eol + white_4_black_4 + eol + invalid + eol + white_8, 0, 1,
         "\xFF\xF0\xFF"},
        {"a row that is too long", "1011 0010" + white_8, 0, 0, "\xF0"},
  // clang-format on
    };
    for (const auto& c : cases)
        EXPECT_EQ(Decoded<CCITTFaxDecode>(Bits(c.bits), c.k, true, false, 8, 0, true, false, c.tolerated), c.rows)
            << c.what;
}

TEST(CCITTFaxDecode, SurvivesHostileRuns) {
    const std::string empty_runs = Repeated("00110101 0000110111", 1000);
    EXPECT_EQ(Decoded<CCITTFaxDecode>(Bits(empty_runs + white_4_black_4), 0, false, false, 8), "\xF0");
    EXPECT_FAILS(Decoded<CCITTFaxDecode>(Bits("001 1111 0000110111 0000010"), -1, false, false, 8), "Bad stream");
    EXPECT_FAILS(Decoded<CCITTFaxDecode>("", 0, false, false, -8), "Bad image row");
}

TEST(CCITTFaxDecode, LeavesWhatFollowsItsData) {
    CCITTFaxDecode decoder(Input(Bits(white_8 + white_4_black_4) + "\nEI Q"), 0, false, false, 8, 2);
    EXPECT_EQ(ReadText(decoder), "\xFF\xF0");
    EXPECT_EQ(ReadText(*decoder.ReleaseAttachedFilter()), "\nEI Q");
}

}  // namespace
}  // namespace vnx::Filters
