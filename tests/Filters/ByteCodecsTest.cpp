#include "Common/Limits.h"
#include "Common/ScopeExit.h"
#include "Filters/ASCII85Decode.h"
#include "Filters/ASCII85Encode.h"
#include "Filters/ASCIIHexDecode.h"
#include "Filters/Base64Encode.h"
#include "Filters/BitStream.h"
#include "Filters/FlateDecode.h"
#include "Filters/FlateEncode.h"
#include "Filters/GZIPEncode.h"
#include "Filters/LZWDecode.h"
#include "Filters/PNGPredictorDecode.h"
#include "Filters/PNGPredictorEncode.h"
#include "Filters/RunLengthDecode.h"
#include "Filters/TIFFPredictorDecode.h"
#include "Filters/ThreadSafeFilter.h"
#include "Support/Bytes.h"
#include "Support/Expect.h"

namespace vnx::Filters {
namespace {

using namespace Test;
using namespace std::string_literals;

std::string OutputOf(Filter& encoder) {
    return AsText(static_cast<MemoryFilter*>(encoder.GetSourceFilter())->GetData());
}

template <class Encoder, class... Args>
std::string Encoded(std::string_view data, Args... args) {
    Encoder encoder(std::make_unique<MemoryFilter>(), args...);
    FilterWriter writer(encoder);
    writer.WriteString(data);
    writer.FlushAll();
    return OutputOf(encoder);
}

TEST(Flate, RoundTripsAtOnceAndInPieces) {
    for (const std::string& data :
         {""s, "hello"s, Noise(300'000, 4), std::string(3 << 20, 'x'), std::string(20 << 20, 0)}) {
        const std::string packed =
            data.size() < 1 << 20 ? Encoded<FlateEncode>(data) : AsText(FlateCompress(AsBytes(data), 1));
        for (const bool in_pieces : {false, true}) {
            auto source = Input(packed + " EI");
            FlateDecode decoder(in_pieces ? std::make_unique<ThreadSafeFilter>(std::move(source)) : std::move(source));
            EXPECT_TRUE(ReadText(decoder) == data) << data.size();
            EXPECT_FALSE(decoder.HasEndedEarly());
            EXPECT_EQ(ReadText(*decoder.ReleaseAttachedFilter()), " EI");
        }
    }
}

TEST(Flate, DeliversWhatItCanOfDamagedData) {
    const std::string data = Noise(100'000, 4), packed = Encoded<FlateEncode>(data);
    // clang-format off
    const struct {
        const char* what;
        std::string packed;
        size_t at_least;
    } cases[] = {
        {"cut short", packed.substr(0, packed.size() / 2), 45'000},
        {"wrong checksum", packed.substr(0, packed.size() - 4) + "????", data.size()},
        {"no header", packed.substr(2), 0},
    };
    // clang-format on
    for (const auto& c : cases) {
        FlateDecode decoder(Input(c.packed));
        const std::string decoded = ReadText(decoder);
        EXPECT_TRUE(decoded.size() >= c.at_least && data.starts_with(decoded)) << c.what;
        EXPECT_TRUE(decoder.HasEndedEarly()) << c.what;
    }
}

TEST(Flate, BombStopsAtTheLimit) {
    const uint64_t limit = Common::Limits::max_stream_bytes.exchange(1000);
    const Common::ScopeExit restore([&] { Common::Limits::max_stream_bytes = limit; });
    EXPECT_FAILS(Decoded<FlateDecode>(Encoded<FlateEncode>(std::string(1001, 0))), "maximum size");
}

TEST(Flate, RefusesDataAfterItsEnd) {
    FlateEncode encoder(std::make_unique<MemoryFilter>(), 12);
    encoder.FlushAll();
    encoder.FlushAll();
    EXPECT_EQ(OutputOf(encoder).size(), 8u);
    EXPECT_FAILS(FilterWriter(encoder).WriteUChar(1), "Output stream is corrupt");
}

TEST(GZIPEncode, WritesAFileThatOthersRead) {
    const std::string data = Noise(100'000, 16);
    GZIPEncode encoder(std::make_unique<MemoryFilter>());
    FilterWriter writer(encoder);
    writer.WriteString(data);
    writer.FlushAll();
    encoder.Finish();
    EXPECT_TRUE(Python("import gzip; out(gzip.decompress(data))", OutputOf(encoder)) == data);
}

TEST(ASCII85, DecodesLeniently) {
    const std::pair<std::string, std::string> cases[] = {
        {"87cURD]i,\"Ebo80~>x", "Hello World!"    },
        {"87c\0U\r\nRD]"s,      "Hello "s.substr(0, 5)},
        {"z~>",                     "\0\0\0\0"s                                  },
        {"!!~>",                     "\0"s},
        {"!~>",                     ""                                   }
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(Decoded<ASCII85Decode>(text), expected) << text;
}

TEST(ASCII85, RoundTripsInLines) {
    EXPECT_EQ(Encoded<ASCII85Encode>("\0\0\0\0\xFF"s), "zrr~>");
    const std::string data = Noise(40'003), text = Encoded<ASCII85Encode>(data);
    EXPECT_EQ(text.find('\n'), 73u);
    EXPECT_TRUE(Decoded<ASCII85Decode>(text) == data);
}

TEST(ASCIIHexDecode, EndsAtWhatIsNoDigit) {
    EXPECT_EQ(Decoded<ASCIIHexDecode>("48 65 6C\n6c6F>41"), "Hello");
    EXPECT_EQ(Decoded<ASCIIHexDecode>("414G42"), "A@");
}

TEST(RunLengthDecode, CompletesARunThatIsCutShort) {
    EXPECT_EQ(Decoded<RunLengthDecode>("\2abc\xFEx\x80zz"), "abcxxx");
    EXPECT_EQ(Decoded<RunLengthDecode>("\2a"), "a\xFF\xFF");
}

TEST(Base64Encode, PadsAndBreaksLines) {
    EXPECT_EQ(Encoded<Base64Encode>("ab"), "YWI=");
    EXPECT_EQ(Encoded<Base64Encode>("abcabca", 8), "YWJjYWJj\nYQ==");
}

TEST(LZWDecode, EndsAtACodeThatCannotBe) {
    const auto codes = [](std::initializer_list<uint32_t> values) {
        MemoryFilter memory;
        BitStreamFltWriter writer(memory, 9);
        for (const uint32_t value : values)
            writer.WriteBits(value);
        writer.Flush();
        return AsText(memory.GetData());
    };
    EXPECT_EQ(Decoded<LZWDecode>("\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01"), "-----A---B");
    EXPECT_EQ(Decoded<LZWDecode>(codes({256, 256, 'a', 258, 300, 'b'})), "aaa");
    EXPECT_EQ(Decoded<LZWDecode>(codes({'a', 256, 258, 258})), "a");
}

TEST(LZWDecode, ReadsAnotherProgramsDataThroughManyTables) {
    const std::string data = Noise(50'000, 7);
    const std::string packed = Python(R"(
file = written(Image.frombytes('L', (len(data), 1), data), 'TIFF', compression='tiff_lzw')
out(file[read(file).tag[273][0]:]))",
                                      data);
    EXPECT_TRUE(Decoded<LZWDecode>(packed, 1) == data);
    EXPECT_FALSE(Decoded<LZWDecode>(packed, 0) == data);
}

TEST(PNGPredictor, UndoesEachPredictorAtEachPixelSize) {
    for (const int pixel_size : {1, 2, 3, 4, 6}) {
        const int row_size = 333 * pixel_size;
        const std::string data = Noise(60 * row_size - 5);
        const auto at = [&](int row, int i) -> int { return row < 0 || i < 0 ? 0 : uint8_t(data[row * row_size + i]); };
        std::string predicted;
        for (int offset = 0; offset < int(data.size()); ++offset) {
            const int row = offset / row_size, i = offset % row_size, type = (row + 5) % 6;
            const int a = at(row, i - pixel_size), b = at(row - 1, i), c = at(row - 1, i - pixel_size), p = a + b - c;
            const int paeth = abs(p - a) <= abs(p - b) && abs(p - a) <= abs(p - c) ? a
                              : abs(p - b) <= abs(p - c)                           ? b
                                                                                   : c;
            if (i == 0)
                predicted += char(type);
            predicted += char(at(row, i) - std::array{0, a, b, (a + b) / 2, paeth, 0}[type]);
        }
        EXPECT_TRUE(Decoded<PNGPredictorDecode>(predicted, 333, pixel_size, 8) == data) << pixel_size;
    }
}

TEST(PNGPredictor, EncodesWholeRowsOfAnyLength) {
    EXPECT_EQ(Encoded<PNGPredictorEncode>("\1\1\1\2\2\2\3", 3), "\2\1\1\1\2\1\1\1");
    const std::string data = Noise(60'000);
    EXPECT_TRUE(Decoded<PNGPredictorDecode>(Encoded<PNGPredictorEncode>(data, 20'000), 20'000, 1, 8) == data);
}

TEST(TIFFPredictorDecode, AccumulatesAtAnyDepth) {
    EXPECT_EQ(Decoded<TIFFPredictorDecode>(Bytes({10, 20, 30, 1, 1, 1}), 2, 3, 8), Bytes({10, 20, 30, 11, 21, 31}));
    EXPECT_EQ(Decoded<TIFFPredictorDecode>("\x11\x11", 4, 1, 4), "\x12\x34");
    EXPECT_EQ(Decoded<TIFFPredictorDecode>(Bytes({0, 1, 255, 255}), 2, 1, 16), Bytes({0, 1, 0, 0}));
}

TEST(Predictors, RefuseImpossibleRows) {
    EXPECT_FAILS(Decoded<PNGPredictorDecode>("", 0, 1, 8), "Bad image row");
    EXPECT_FAILS(Decoded<PNGPredictorDecode>("", 1 << 29, 4, 16), "Bad image row");
    EXPECT_FAILS(Decoded<TIFFPredictorDecode>("", 1, -1, 8), "Bad image row");
}

}  // namespace
}  // namespace vnx::Filters
