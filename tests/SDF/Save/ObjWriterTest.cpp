/*
 * Checks the exact text in which objects are written. Source text is parsed into object 2 of a
 * small document, changed in one test, then written through a FilterWriter into memory. The
 * comparison is character for character, so spacing, key order and line breaks all count.
 */
#include "Common/Matrix2D.h"
#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"
#include "SaveSupport.h"
#include "Support/Repeated.h"

namespace vnx::SDF {
namespace {

std::string Write(const Obj& obj) {
    Filters::MemoryFilter memory;
    Filters::FilterWriter writer(memory);
    obj.Resolve()->Write(writer);
    // Must come before the memory is read, or text still held by the writer could be missing.
    writer.Flush();
    return Test::AsText(memory.GetData());
}

std::string Rewrite(const std::string& text) {
    // Object 3 is the number 3, the stream length that the "a length elsewhere" case refers to.
    return Write(*Test::MakeSDFDoc({"/Type /Catalog", text, "3"})->GetObj(2));
}

TEST(ObjWriter, SpellsEveryKind) {
    const struct {
        const char *what, *read, *written;
    } cases[] = {
        {"keys in order",          "<</Type/Catalog /Pages 1 0 R /None null>>", "<</None null/Pages 1 0 R/Type /Catalog>>"},
        {"scalars",                "[true 1.50 -3 [] <<>>]",                    "[true 1.5 -3 [] <<>>]"                   },
        {"escapes in strings",     "<28 29 5C 0D 0A 00 7F FF 41>",              R"((\(\)\\\r\n\000\177\377A))"            },
        {"a backslash at the end", R"((a\\))",                                  "<615C>"                                  },
        {"escapes in names",       "[/A#20B#23#28#E9 /]",                       "[/A#20B#23#28#E9 /]"                     },
        {"a wrong length",         "<</Length 1>>stream\nabc\nendstream",       "<</Length 3>>\rstream\nabc\nendstream"   },
        {"a length elsewhere",     "<</Length 3 0 R>>stream\nabc\nendstream",   "<</Length 3>>\rstream\nabc\nendstream"   },
    };
    for (const auto& c : cases)
        EXPECT_EQ(Rewrite(c.read), c.written) << c.what;
}

TEST(ObjWriter, WritesNumbersAsTheyWereRead) {
    const std::string read = "[4649776.525 0.123456789012345 0.1 9007199254740993]";
    const auto doc = vnx::Test::MakeSDFDoc({"/Type /Catalog", read});
    Obj* array = doc->GetObj(2);
    // The clone and the copy of element 1 are taken before SetNumber and still print
    // 0.123456789012345 afterwards, while the changed element prints 0.123457.
    array->PushBack(array->Resolve()->Clone());
    array->PushBack(array->GetAt(1));
    array->GetAt(1)->SetNumber(0.123456789);
    // Inserted last because it shifts the indexes used above.
    array->InsertMatrix(0, Common::Matrix2D(0.123456789012, 0, 0, 1, 4649776.52512, 0.123456789));
    // 9007199254740993 is 2^53 + 1, which a double cannot hold, so it comes back one lower.
    const std::string kept = "4649776.525 0.123456789012345 0.1 9007199254740992";
    EXPECT_EQ(Write(*array),
              "[[0.123456789 0 0 1 4649776.525 0.123457] 4649776.525 0.123457 0.1 "
              "9007199254740992 [" +
                  kept + "] 0.123456789012345]");
}

TEST(ObjWriter, BreaksLongArrays) {
    // The bracket and fifty elements take 101 characters; the line break then replaces the space
    // after the 51st element.
    const std::string elements = vnx::Test::Repeated("1 ", 50);
    EXPECT_EQ(Rewrite("[" + elements + "2 3]"), "[" + elements + "2\n3]");
}

}  // namespace
}  // namespace vnx::SDF
