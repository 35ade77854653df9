#include <gmock/gmock.h>

#include <thread>

#include "Common/HostException.h"
#include "Common/Limits.h"
#include "Common/ScopeExit.h"
#include "Filters/Deflater.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/StreamFilters.h"
#include "Support/Bytes.h"
#include "Support/Hex.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace Test;
using testing::HasSubstr;

TEST(Damage, IsNotedOnceWithItsPlace) {
    const auto doc = MakeSDFDoc({"", "/Kids 5"});
    for (int i = 0; i < 3; ++i)
        EXPECT_FALSE(SurviveDamage(*doc->GetObj(2)->FindObj("Kids"), [] { VNX_THROW("Bad kids"); }));

    const std::vector<DamageNote> notes = GetDamageNotes(*doc);
    ASSERT_EQ(notes.size(), 1);
    EXPECT_EQ(notes[0].obj_num, 2);
    EXPECT_EQ(notes[0].ToString(), "object 2 at byte " + std::to_string(doc->GetObj(2)->GetOffset()) + ": Bad kids");
    EXPECT_EQ((DamageNote{"Unknown filter", 3, "image"}).ToString(), "page 3, image: Unknown filter");
}

TEST(Damage, FillsNoMoreThanAShortList) {
    const SDFDoc doc;
    std::vector<std::thread> threads;
    for (int page = 1; page <= 8; ++page)
        threads.emplace_back([&doc, page] {
            for (int i = 0; i < 100; ++i)
                NoteDamage(doc, {"Fault " + std::to_string(i), page});
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(GetDamageNotes(doc).size(), 100);
}

TEST(Damage, IsNotWhatTheSystemOrTheHostDid) {
    const SDFDoc doc;
    const auto thrown = std::make_shared<int>(7);
    EXPECT_THROW(SurviveDamage(*doc.GetTrailer(), [] { VNX_THROW_AS(Common::IOException, "Disk"); }),
                 Common::IOException);
    EXPECT_THROW(SurviveDamage([] { VNX_THROW_AS(Common::BadAllocException, "Memory"); }), Common::BadAllocException);
    try {
        SurviveDamage([&] { throw Common::HostException("Theirs", thrown); });
        ADD_FAILURE();
    } catch (const Common::HostException& error) {
        EXPECT_STREQ(error.GetMessage(), "Theirs");
        EXPECT_EQ(error.GetThrown(), thrown);
    }
    EXPECT_TRUE(GetDamageNotes(doc).empty());
}

TEST(Damage, IsNotedWhereCompressedDataIsCutShort) {
    const std::string data = AsText(Filters::FlateCompress(AsBytes(std::string(5000, 'a') + "bcdefgh")));
    const std::string half = data.substr(0, data.size() / 2);
    const struct {
        const char *what, *entries;
        std::string data;
        size_t note_count;
    } cases[] = {
        {"sound",                 "/Filter /FlateDecode",                                              data,                 0},
        {"half",                  "/Filter /FlateDecode",                                              half,                 1},
        {"behind another filter", "/Filter [/ASCIIHexDecode /FlateDecode]",                            ToHex(AsBytes(half)), 1},
        {"below a predictor",     "/Filter /FlateDecode /DecodeParms << /Predictor 12 /Columns 50 >>", half,                 1},
    };
    for (const auto& c : cases) {
        const auto doc = MakeSDFDoc({"", Stream(c.entries, c.data)});
        ReadDecodedStream(*doc->GetObj(2));
        const std::vector<DamageNote> notes = GetDamageNotes(*doc);
        ASSERT_EQ(notes.size(), c.note_count) << c.what;
        for (const DamageNote& note : notes)
            EXPECT_EQ(note.obj_num, 2) << c.what;
    }
}

TEST(Damage, IsLookedForOnlyAsFarAsAnybodyReads) {
    const uint64_t limit = Common::Limits::max_stream_bytes.exchange(100);
    const Common::ScopeExit restore([&] { Common::Limits::max_stream_bytes = limit; });
    const auto doc = MakeSDFDoc({"", Stream("", std::string(100, 'a')), Stream("", std::string(101, 'a'))});
    EXPECT_FALSE(IsCutShort(*doc->GetObj(2)));
    EXPECT_TRUE(IsCutShort(*doc->GetObj(3)));
}

TEST(Damage, OfAPictureIsMetAfterTheDocumentHasGone) {
    std::string noise(100'000, ' ');
    for (uint32_t i = 0, value = 1; i < noise.size(); ++i)
        noise[i] = static_cast<char>((value = value * 1'103'515'245 + 12'345) >> 16);
    const std::string data = AsText(Filters::FlateCompress(AsBytes(noise)));
    auto doc = MakeSDFDoc({"", Stream("/Subtype /Image /Filter /FlateDecode", data.substr(0, data.size() / 2))});
    const auto decoder = doc->GetObj(2)->GetDecodedStream();
    EXPECT_GT(decoder->Size(), 0u);
    doc.reset();
    while (decoder->Size() > 0)
        decoder->Consume(decoder->Size());
}

TEST(Damage, IsNotedWhereADecoderMakesUpPartOfAPicture) {
    const struct {
        const char *entries, *script;
    } cases[] = {
        {"/DCTDecode",                                                    "written(noise, 'JPEG')"            },
        {"/JPXDecode",                                                    "written(noise, 'JPEG2000')"        },
        {"/FlateDecode",                                                  "zlib.compress(noise.tobytes())"    },
        {"/CCITTFaxDecode /DecodeParms << /K -1 /Columns 64 /Rows 64 >>", "tiff[tags[273][0]:][:tags[279][0]]"},
    };
    for (const auto& c : cases) {
        const std::string data = Python(std::string("import zlib\n"
                                                    "noise = Image.effect_noise((64, 64), 90)\n"
                                                    "tiff = written(noise.convert('1'), 'TIFF', compression='group4')\n"
                                                    "tags = read(tiff).tag_v2\n"
                                                    "out(") +
                                        c.script + ")");
        for (const bool is_sound : {true, false}) {
            const auto doc =
                MakeSDFDoc({"", Stream(std::string("/Subtype /Image /Width 64 /Height 64 /Filter ") + c.entries,
                                       data.substr(0, is_sound ? data.size() : data.size() * 3 / 4))});
            Filters::ReadAll(*doc->GetObj(2)->GetDecodedStream());
            const std::vector<DamageNote> notes = GetDamageNotes(*doc);
            ASSERT_EQ(notes.size(), is_sound ? 0 : 1) << c.entries;
            for (const DamageNote& note : notes)
                EXPECT_THAT(note.ToString(), HasSubstr("image, object 2")) << c.entries;
        }
    }
}

TEST(Damage, NamesAnObjectThatCantBeRead) {
    const auto doc = MakeSDFDoc({"", " "});
    EXPECT_TRUE(doc->GetObj(2)->IsNull());
    ASSERT_EQ(GetDamageNotes(*doc).size(), 1);
    EXPECT_EQ(GetDamageNotes(*doc)[0].obj_num, 2);
}

TEST(Damage, TellsThatTheCrossReferenceTableWasRebuilt) {
    std::string file = MakeFile({"", ""});
    file.replace(file.find("startxref"), 9, "startxxxx");
    const auto doc = OpenSDFDoc(file);
    ASSERT_EQ(GetDamageNotes(*doc).size(), 1);
    EXPECT_THAT(GetDamageNotes(*doc)[0].message, HasSubstr("rebuilt"));
}

}  // namespace
}  // namespace vnx::SDF
