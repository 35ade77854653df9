#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"
#include "SaveSupport.h"

namespace vnx::SDF {
namespace {

std::string Rewrite(const std::string& text) {
    const auto doc = Test::MakeSDFDoc({"/Type /Catalog", text});
    Filters::MemoryFilter memory;
    Filters::FilterWriter writer(memory);
    doc->GetObj(2)->Resolve()->Write(writer);
    writer.Flush();
    return Test::AsText(memory.GetData());
}

TEST(ObjWriter, SpellsEveryKind) {
    const struct {
        const char *what, *read, *written;
    } cases[] = {
        {"keys in order",      "<</Type/Catalog /Pages 1 0 R /None null>>", "<</None null/Pages 1 0 R/Type /Catalog>>"},
        {"scalars",            "[true 1.50 -3 [] <<>>]",                    "[true 1.5 -3 [] <<>>]"                   },
        {"escapes in strings", "<28 29 5C 0D 0A 00 7F FF 41>",              R"((\(\)\\\r\n\000\177\377A))"            },
        {"escapes in names",   "[/A#20B#23#28#E9 /]",                       "[/A#20B#23#28#E9 /]"                     },
        {"a wrong length",     "<</Length 1>>stream\nabc\nendstream",       "<</Length 3>>\rstream\nabc\nendstream"   },
    };
    for (const auto& c : cases)
        EXPECT_EQ(Rewrite(c.read), c.written) << c.what;
}

TEST(ObjWriter, BreaksLongArrays) {
    std::string elements;
    for (int i = 0; i < 50; ++i)
        elements += "1 ";
    EXPECT_EQ(Rewrite("[" + elements + "2 3]"), "[" + elements + "2\n3]");
}

}  // namespace
}  // namespace vnx::SDF
