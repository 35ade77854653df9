#include "SDF/Describe.h"
#include "SDF/Parser/FileParts.h"
#include "SDF/Parser/XRefRebuilder.h"
#include "Support/Expect.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace std::string_literals;
using namespace Test;

const std::string header = "%PDF-1.5\n";

TEST(XRefRebuilder, DamageCostsOnlyItsOwnObject) {
    const std::string attached = Object(3, "(inner)") + Object(4, Stream("", "x")) + "trailer<</Root 9 0 R>>";
    // clang-format off
    const std::pair<const char*, std::string> cases[] = {
        {"a stray parenthesis", ")(\n"},
        {"no endobj", "2 0 obj <</A 1>>\n"},
        {"no value", "2 0 obj endobj\n"},
        {"half a reference", "2 0 obj 1 R endobj\n"},
        {"a bad hexadecimal string", Object(2, "<4G")},
        {"a string without end", Object(2, "(((")},
        {"a header in a string", Object(2, "(3 0 obj 1 endobj)")},
        {"an absurd number", "99999999999 0 obj 1 endobj\n"},
        {"a stream without end", "2 0 obj <</Length 5000>> stream\n(abc\n"},
        {"a stream that is cut off", Object(3, "(older)") + "2 0 obj <</Length 3>> stream\n" + Object(3, "(before)")},
        {"an attached file of unknown length",
         Object(2, "<</Length 7 0 R>>stream\n" + Object(8, "1") + Object(3, "(inner)") + "endstream")},
        {"no endstream", "2 0 obj <</Length 8 0 R>> stream\nabc\nendobj\n" + Object(3, "(before)") +
                         Object(4, Stream("", "x"))},
        {"an attached file whose length stands behind it",
         Object(2, "<</Length 8 0 R>>stream\n" + attached + "\nendstream") + Object(8, std::to_string(attached.size()))},
        {"a garbled endstream", Object(3, "(older)") + Object(2, "<</Length 3>>stream\nabc\nend?tream") +
                                Object(3, "(before)") + Object(4, Stream("", "x"))},
        {"an attached file", Object(2, Stream("", attached))},
        {"a packed stream that is cut off", Object(3, "(older)") + "2 0 obj <</Length 90/Filter/X>> stream\nab " +
                                            Object(3, "(before)") + Object(4, Stream("", "x"))},
        {"a bad object stream", Object(2, Stream("/Type/ObjStm/N 1/First 0", "x"))},
        {"a bad trailer", "trailer [\n"},
    };
    // clang-format on
    for (const auto& [what, damage] : cases) {
        const auto doc =
            OpenSDFDoc(header + Object(3, "(before)") + damage + Object(1, "(after)") + "trailer<</Root 1 0 R>>");
        EXPECT_TRUE(doc->IsRepaired());
        EXPECT_EQ(Describe(*doc->GetObj(3)) + Describe(*doc->GetRoot()), "(before)(after)") << what;
    }
}

TEST(XRefRebuilder, TheLaterOfTwoObjectsCounts) {
    const std::string plain[] = {Object(1, "(old)"), Object(1, "(new)")};
    const std::string packed[] = {
        Object(5, ObjStream({{1, "(old)"}}
         )), Object(6, ObjStream({{1, "(new)"}}
         ))
    };
    for (const std::string& first : {plain[0], packed[0]})
        for (const std::string& second : {plain[1], packed[1]})
            EXPECT_EQ(Describe(*OpenSDFDoc(header + first + second)->GetObj(1)), "(new)") << first << second;
}

TEST(XRefRebuilder, TellsAnEncryptionDictionaryFromOthers) {
    const std::string keys = "<</Filter/Standard/V 1/R 2/O(o)/U(u)/P -4>>";
    const auto is_encrypted = [](const std::string& objects) {
        return OpenSDFDoc(header + Object(1, "<</Pages[]>>") + objects)->GetTrailer()->HasKey("Encrypt");
    };
    EXPECT_TRUE(is_encrypted(Object(2, keys)));
    EXPECT_FALSE(is_encrypted(Object(2, "<</S/P/P 1 0 R/O/Standard/U/P>>")));
}

TEST(XRefRebuilder, NumbersMayBeLargerThanTheFile) {
    const auto doc = OpenSDFDoc(header +
                                Object(5, ObjStream({
                                              {300000, "(packed)"}
    })) +
                                "trailer<</Root 300000 0 R>>");
    EXPECT_EQ(Describe(*doc->GetRoot()), "(packed)");
}

TEST(XRefRebuilder, AnUpdateThatBrokeOffCostsNothing) {
    const std::string file = header + Object(1, "(old)") + Object(2, "(two)") + "trailer<</Root 2 0 R>>\n";
    for (const char* update : {"1 0 obj <</Type /Pa", "1 0 obj [3 0 R", "1 0 obj <</Length 900>> stream\nq 1 0 0"})
        EXPECT_EQ(Describe(*OpenSDFDoc(file + update)->GetObj(1)), "(old)") << update;
}

TEST(XRefRebuilder, AnUpdateThatBrokeOffCostsNoContent) {
    const std::string page = "<</Type/Page/Contents 2 0 R>>",
                      tree = Object(1, "[3 0 R]") + Object(2, Stream("", "old"));
    const std::string files[] = {
        Object(3, page), Object(5, ObjStream({{3, page}}
           ))
    };
    // clang-format off
    const std::pair<const char*, const char*> updates[] = {
        {"3 0 obj <</Type/Page/Contents 4 0 R>> endobj", "/Contents 2R"},
        {"3 0 obj <</Type/Page/Contents[2 0 R 4 0 R]>> endobj 4 0 obj <<>> stream\nne", "/Contents 2R"},
        {"3 0 obj <</Type/Page/Contents 4 0 R>> endobj 4 0 obj <<>> stream\nnew\nendstream endobj", "/Contents 4R"},
        {"3 0 obj <</Type/Page/Contents 2 0 R/Annots[4 0 R]>> endobj", "/Annots [4R]/Contents 2R"},
    };
    // clang-format on
    for (const std::string& file : files)
        for (const auto& [update, expected] : updates) {
            const auto doc = OpenSDFDoc(header + tree + file + "trailer<</Root 1 0 R>>\n" + update);
            EXPECT_EQ(Describe(*doc->GetObj(3)), "<<"s + expected + "/Type /Page>>") << file << update;
        }
}

TEST(XRefRebuilder, ADamagedObjectStreamReplacesNothing) {
    const std::string unfinished = "\x78\x01\x00\x08\x00\xF7\xFF"s + "1 0 2 1 ";
    const std::string stream = Object(5, Stream("/Type/ObjStm/N 2/First 8/Filter/FlateDecode", unfinished));
    EXPECT_EQ(Describe(*OpenSDFDoc(header + Object(1, "(good)") + stream)->GetObj(1)), "(good)");
}

TEST(XRefRebuilder, ChoosesATrailerAndFillsItsGaps) {
    const std::string objects = header + Object(1, "<<>>") + Object(2, "<<>>");
    // clang-format off
    const std::pair<std::string, const char*> cases[] = {
        {"", "<<>>"},
        {"trailer<</Root 1 0 R>> trailer<</Root 2 0 R/Prev 9>>", "<</Root 1R>>"},
        {"trailer<</Root 1 0 R/Info 2 0 R/Prev 9>> trailer<</Size 3>>", "<</Info 2R/Root 1R/Size 3>>"},
        {"trailer<</Root 1 0 R>> trailer<</Root 8 0 R>>", "<</Root 1R>>"},
        {"trailer<</Root 1 0 R/Info 2", "<</Root 1R>>"},
        {XRefStream("/Root 2 0 R", "") + "trailer<</Root 1 0 R>>", "<</Root 2R>>"},
    };
    // clang-format on
    for (const auto& [trailers, expected] : cases)
        EXPECT_EQ(Describe(*OpenSDFDoc(objects + trailers)->GetTrailer()), expected) << trailers;
}

TEST(XRefRebuilder, RunsForACatalogWithoutPagesOnlyWhenAsked) {
    const std::string file = MakeFile({"/Type /Catalog"});
    EXPECT_FALSE(SDFDoc(AsBytes(file), false).IsRepaired());
    EXPECT_TRUE(SDFDoc(AsBytes(file), true).IsRepaired());
    EXPECT_FAILS(OpenSDFDoc("no such file format"), "Header not found");
}

}  // namespace
}  // namespace vnx::SDF
