/*
 * Builds files whose objects 2 to 4 are packed in object streams, damages the lists or the table,
 * and checks which members can still be read. Packed writes a stream whose count and offsets may
 * be untrue, and DescribeMembers wraps such streams in a file, reads the three members and adds
 * whether the document had to be repaired.
 */
#include "SDF/Describe.h"
#include "SDF/Parser/FileParts.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace Test;

/// Objects 2 to 4, which the table seeks in the object streams 5, 5 and `third`. The streams follow it in that order.
std::string DescribeMembers(const std::vector<std::string>& streams, int third = 5) {
    std::string file = "%PDF-1.5\n" + Object(1, "<<>>");
    // Object 0 is free and object 1 begins right after the 9 bytes of the header. Rows of type 2
    // name the stream that holds the object.
    std::string rows = Row(0, 0) + Row(1, 9) + Row(2, 5) + Row(2, 5) + Row(2, third);
    for (int obj_num = 5; const std::string& stream : streams) {
        // The row must be added before the object, while the size of the file is still the offset
        // at which the object will begin.
        rows += Row(1, file.size());
        file += Object(obj_num++, stream);
    }
    const std::string size = std::to_string(5 + streams.size());
    const auto doc = OpenSDFDoc(WithSection(file, XRefStream("/Root 1 0 R/W[1 2 0]/Size " + size, rows)));
    std::string text;
    // The last member is asked for first, so none can rely on those before it having been read.
    // Each is put in front, which leaves the text in ascending order.
    for (const uint32_t obj_num : {4, 3, 2})
        text = Describe(*doc->GetObj(obj_num)) + ' ' + text;
    return text + (doc->IsRepaired() ? "repaired" : "sound");
}

std::string Packed(int count, const std::string& list, const std::string& data) {
    // /First is the true length of the list, so offsets count from the start of `data`. The count
    // is the caller's and may differ from what the list holds.
    return Stream("/Type/ObjStm/N " + std::to_string(count) + "/First " + std::to_string(list.size()), list + data);
}

TEST(ObjStmParser, DamageCostsOnlyTheMemberThatItIsIn) {
    // A member ends where the next one begins. In the first case the offsets 0, 1 and 4 divide
    // "3612(a)" into 3, 612 and (a), and in the second the unclosed string stops at 12 and can't
    // swallow (a). Of two members at one place, the first listed gets the value.
    const struct {
        const char *what, *list, *data, *expected;
    } cases[] = {
        {"no blanks between them",        "2 0 3 1 4 4 ",     "3612(a)",         "3 612 (a) sound"          },
        {"an unclosed string",            "2 0 3 2 4 12 ",    "1 <</A (x >>(a)", "1 <</A (x >>)>> (a) sound"},
        {"an offset into another member", "2 0 3 4 4 9 ",     "<</A 1>> (a)",    "<</A 1>> 1 (a) sound"     },
        {"out of order",                  "4 0 3 4 2 2 ",     "1 2 3 ",          "2 3 1 sound"              },
        {"number 0",                      "0 0 2 2 3 4 4 6 ", "9 1 2 3 ",        "1 2 3 sound"              },
        {"two at one place",              "2 0 3 0 4 2 ",     "1 2 ",            "1 null 2 sound"           },
        {"one beyond the end",            "2 0 3 99 4 2 ",    "1 2 ",            "1 null 2 sound"           },
        {"a list that ends early",        "2 0 3 3 4 ",       "(a)(b)",          "(a) (b) null sound"       },
    };
    for (const auto& c : cases)
        EXPECT_EQ(DescribeMembers({Packed(4, c.list, c.data)}), c.expected) << c.what;
}

TEST(ObjStmParser, FindsMembersThatTheTableSeeksElsewhere) {
    const std::string first = Packed(3, "2 0 3 2 9 4 ", "1 2 3"), second = Packed(2, "4 0 2 2 ", "5 6");
    // Both streams contain object 2, and the table decides for the first, so the result is 1 and
    // not 6.
    EXPECT_EQ(DescribeMembers({first, second}, 6), "1 2 5 sound");
    EXPECT_EQ(DescribeMembers({first, second}, 5), "1 2 null sound") << "nothing names the second stream";
    // Stream 7 doesn't exist, which leads to a repair, and that finds object 4 in stream 5. No
    // stream has object 3.
    EXPECT_EQ(DescribeMembers({Packed(2, "2 0 4 2 ", "1 2"), ""}, 7), "1 null 2 repaired");
}

TEST(ObjStmParser, HasWhatAnUpdateHasLost) {
    const std::string file = "%PDF-1.5\n" + Object(5, ObjStream({
                                                          {1, "(old)"},
                                                          {2, "(two)"}
    }));
    // The row for object 1 leads to offset 2, in the middle of the header, where no object begins.
    // The copy in stream 5 must take its place, although the table doesn't mention it.
    const std::string rows = Row(0, 0) + Row(1, 2) + Row(2, 5) + Row(0, 0) + Row(0, 0) + Row(1, 9);
    const auto doc = OpenSDFDoc(WithSection(file, XRefStream("/Root 1 0 R/W[1 2 0]/Size 6", rows)));
    EXPECT_EQ(Describe(*doc->GetRoot()) + Describe(*doc->GetObj(2)), "(old)(two)");
}

}  // namespace
}  // namespace vnx::SDF
