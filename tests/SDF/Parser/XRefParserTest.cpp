#include <gtest/gtest.h>

#include "SDF/Describe.h"
#include "SDF/Parser/FileParts.h"
#include "SDF/Parser/XRefParser.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace Test;

const std::string header = "%PDF-1.5\n";
const std::string body = header + Object(1, "<<>>") + Object(2, "(two)") + Object(3, "(three)");
const std::string entries = Entry(body, "1 0 obj") + Entry(body, "2 0 obj") + Entry(body, "3 0 obj");
const std::string sound = WithSection(body, "xref\n0 4\n0 65535 f\n" + entries + "trailer<</Root 1 0 R/Size 4>>");

std::string Updated(const std::string& trailer) {
    const std::string file = sound + Object(2, "(new)");
    return WithSection(file,
                       "xref\n0 0\n2 2\n" + Entry(file, "2 0 obj") + "0 1 f\ntrailer<</Root 1 0 R" + trailer + ">>");
}

/// Objects 2 and 3 lie in object stream 4.
std::string Packed(bool is_hybrid) {
    // clang-format off
    const std::string file = header + Object(1, "<<>>") + Object(4, ObjStream({{2, "(two)"}, {3, "[2 0 R 77 0 R]"}}));
    // clang-format on
    const std::string rows = Row(1, header.size()) + Row(2, 4) + Row(2, 4) + Row(1, file.find("4 0 obj")) + Row(7, 0);
    const std::string stream = XRefStream("/Root 1 0 R/Size 6/W[1 2 0]/Index[1 2 3 3]", rows);
    if (!is_hybrid)
        return WithSection(file, stream);
    return WithSection(file + stream, "xref\n0 3\n0 65535 f\n" + Entry(file, "1 0 obj") +
                                          "0 0 f\ntrailer<</Root 1 0 R/XRefStm " + std::to_string(file.size()) + ">>");
}

TEST(XRefParser, ReadsEveryKindOfSectionWithoutARepair) {
    const struct {
        const char* what;
        std::string file;
        const char *second, *third;
    } cases[] = {
  // clang-format off
        {"a table", sound, "(two)", "(three)"},
        {"bytes before the header", std::string(100, 'x') + sound, "(two)", "(three)"},
        {"bytes after the end", sound + std::string(1000, 'x'), "(two)", "(three)"},
        {"an update that frees", Updated(PrevOf(sound)), "(new)", "null"},
        {"a section that precedes itself", Replaced(sound, "/Size 4", PrevOf(sound)), "(two)", "(three)"},
        {"no object 0", WithSection(body, "xref\n1 3\n" + entries + "trailer<</Root 1 0 R>>"), "(two)", "(three)"},
        {"numbered from 1 by mistake", Replaced(sound, "xref\n0 4", "xref\n1 4"), "(two)", "(three)"},
        {"one wrong offset", Replaced(sound, Entry(body, "2 0 obj"), "12 0 n\n"), "(two)", "(three)"},
        {"in use at offset 0", Replaced(sound, Entry(body, "2 0 obj"), "0 0 n\n"), "(two)", "(three)"},
        {"unused at offset 0", Replaced(Replaced(sound, Entry(body, "2 0 obj"), "0 0 n\n"), "2 0 obj", "       "),
         "null", "(three)"},
        {"another object's offset", Replaced(sound, Entry(body, "2 0 obj"), Entry(body, "3 0 obj")), "(two)",
         "(three)"},
        {"another number in a header", Replaced(sound, "2 0 obj", "7 0 obj"), "(two)", "(three)"},
        {"nothing but a reference", Replaced(sound, "(two)", "3 0 R"), "(three)", "(three)"},
        {"a stream", Packed(false), "(two)", "[2R null]"},
        {"a hybrid", Packed(true), "(two)", "[2R null]"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const auto doc = OpenSDFDoc(c.file);
        EXPECT_FALSE(doc->IsRepaired() || doc->IsModified()) << c.what;
        EXPECT_STREQ(doc->GetHeader(), "%PDF-1.5");
        EXPECT_EQ(Describe(*doc->GetObj(2)), c.second) << c.what;
        EXPECT_EQ(Describe(*doc->GetObj(3)), c.third) << c.what;
    }
}

TEST(XRefParser, FindsWhatATableTooShortForItsSizeLeavesOut) {
    const auto doc = OpenSDFDoc(Replaced(Replaced(sound, "xref\n0 4", "xref\n0 3"), Entry(body, "3 0 obj"), ""));
    EXPECT_EQ(Describe(*doc->GetObj(3)), "(three)");
    EXPECT_TRUE(doc->IsRepaired());

    for (const char* entries : {"/Index[1 1]", "/Index[4 1]"}) {  // without the object stream, and without its members
        const auto packed = OpenSDFDoc(Replaced(Packed(false), "/Index[1 2 3 3]", entries));
        EXPECT_EQ(Describe(*packed->GetObj(2)), "(two)") << entries;
    }
}

TEST(XRefParser, AnUpdateDoesNotLeanOnATableWithOtherGenerations) {
    const auto doc = OpenSDFDoc(Replaced(sound, "2 0 obj", "2 1 obj"));
    EXPECT_EQ(Describe(*doc->GetObj(2)), "(two)");
    EXPECT_TRUE(doc->IsRepaired());
}

TEST(XRefParser, RefusesAStreamThatNeedsTheTableToBeRead) {
    EXPECT_TRUE(OpenSDFDoc(Replaced(Packed(false), "/Size 6", "/Size 6/DecodeParms 2 0 R"))->IsRepaired());
}

TEST(XRefParser, DoesNotTrustDamagedData) {
    for (const bool is_right : {true, false}) {
        std::string rows = {1, static_cast<char>(header.size()), 1,
                            static_cast<char>(body.find("2 0 obj") + !is_right)};
        const std::string without_checksum = "\x78\x01\x01\x04" + std::string(1, 0) + "\xFB\xFF" + rows;
        const std::string entries = "/Type/XRef/Filter/FlateDecode/Root 1 0 R/Size 3/W[1 1 0]/Index[1 2]";
        const auto doc = OpenSDFDoc(WithSection(body, Object(99, Stream(entries, without_checksum))));
        EXPECT_EQ(doc->IsRepaired(), !is_right);
        EXPECT_EQ(Describe(*doc->GetObj(2)), "(two)") << is_right;
    }
}

TEST(XRefParser, NewObjectsDoNotTakeTheFilesFreeNumbers) {
    const auto doc = OpenSDFDoc(Replaced(Updated(PrevOf(sound)), "0 65535 f", "3 65535 f"));
    EXPECT_EQ(doc->CreateIndirectNull()->GetObjNum(), 4u);
}

}  // namespace
}  // namespace vnx::SDF
