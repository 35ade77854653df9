/*
 * Puts damaged text into object 2 of a made file and compares what is read from it. The parser is
 * expected to give up as little as it can, and to throw only where no value can be had.
 */
#include "SDF/Describe.h"
#include "SDF/Parser/ObjParser.h"
#include "Support/Expect.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace Test;

TEST(ObjParser, ASlipCostsOnlyTheValueThatItIsIn) {
    // A key without a value is dropped, as are surplus values up to the next key, and an unknown
    // word becomes null. In "[(C:\\a\\)" the last parenthesis is escaped, so nothing closes the
    // string and it ends before "endobj". In the last case the string is closed, so the "endobj"
    // inside it is plain text.
    const std::pair<const char*, const char*> cases[] = {
        {"<</A 1 /B>>",             "<</A 1>>"            },
        {"<</A 1 2 (x) /B 3>>",     "<</A 1/B 3>>"        },
        {"<</A ture /B 1 R /C 3>>", "<</A null/B 1/C 3>>" },
        {"<</A (a)) /B [1]] >",     "<</A (a)/B [1]>>"    },
        {"<</A [1 0 R >>",          "<</A [1R]>>"         },
        {"[1 0 [R] <4G1>]",         "[1 0 [null] (A)]"    },
        {"1 2",                     "1"                   },
        {"<</A 1>><",               "<</A 1>>"            },
        {"<</A 1>> (x",             "<</A 1>>"            },
        {"3endobj",                 "3"                   },
        {"[1 0R]",                  "[1R]"                },
        {"[1 0 Rendobj",            "[1R]"                },
        {"[(C:\\a\\)",              "[(C:a)\n)]"          },
        {"[<41",                    "[(A)]"               },
        {"[(5 0 obj 1 endobj)]",    "[(5 0 obj 1 endobj)]"},
    };
    for (const auto& [object, expected] : cases)
        EXPECT_EQ(Describe(*MakeSDFDoc({"", object})->GetObj(2)), expected) << object;
}

TEST(ObjParser, ReadsAFilterWhoseNameHasOneWrongLetter) {
    // Both names are one letter away from ASCIIHexDecode, which turns 41 into "A". AnotherDecode
    // resembles no filter closely enough and is refused.
    for (const char* filter : {"/Filter/ASCIIHexDekode", "/Filter[/ASCIJHexDecode]"})
        EXPECT_EQ(Describe(*MakeSDFDoc({"", Stream(filter, "41>")})->GetObj(2)), "{A}") << filter;
    EXPECT_FAILS(Describe(*MakeSDFDoc({"", Stream("/Filter/AnotherDecode", "")})->GetObj(2)), "Unknown filter");
}

TEST(ObjParser, SaysWhyAnObjectCannotBeRead) {
    // There is nothing before "endobj" that could serve as the value. In the next case "stream"
    // follows a number instead of a dictionary.
    EXPECT_FAILS(MakeSDFDoc({" "})->GetObj(1)->Resolve(), "Operator endobj expects a single argument");
    EXPECT_FAILS(MakeSDFDoc({"[1 2 stream"})->GetObj(1)->Resolve(), "Stream expects a dictionary as an argument");
}

}  // namespace
}  // namespace vnx::SDF
