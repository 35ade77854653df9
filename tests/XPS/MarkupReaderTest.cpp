/*
 * Walks small documents with a single MarkupReader, which stands on one element at a time, while
 * nested Children objects step it through the levels. The element tree is written as text, so that
 * elements chosen or skipped for compatibility show up as differences in the outline. Further
 * tests leave a level early or nest without end.
 */
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/Repeated.h"
#include "XPS/MarkupReader.h"

namespace vnx::xps {
namespace {

std::string Outline(MarkupReader& reader) {
    std::string outline;
    // Taken before the loop, because the same reader then moves on to the children.
    const std::string name(reader.GetLocalName());
    for (MarkupReader::Children children(reader); children.Next();)
        outline += Outline(reader);
    return name + "(" + outline + ")";
}

// Of the prefixes used in Requires, o stands for a namespace that the reader knows and n for one
// it doesn't.
std::string Outline(const std::string& content) {
    MarkupReader reader(vnx::Test::Input(
        "<r xmlns='http://schemas.openxps.org/oxps/v1.0' xmlns:o='http://schemas.microsoft.com/xps/2005/06'"
        " xmlns:mc='http://schemas.openxmlformats.org/markup-compatibility/2006' xmlns:n='new' xmlns:m='newer'>" +
        content + "</r>"));
    // The reader stands on no element until the first Next. ASSERT_TRUE can't be used here, as it
    // returns without a value.
    EXPECT_TRUE(reader.Next());
    return Outline(reader);
}

TEST(MarkupReader, ShowsTheFirstAlternativeThatItUnderstands) {
    // The wrapping elements don't appear: the children of the chosen branch take their place.
    // Requires='o n' fails because both have to be known, and a known but empty choice still gives
    // way to the fallback. In the last case n is known only inside x, so the choice after it is
    // refused.
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {"none at all",                                           "<a/>",                                         "r(a())"      },
        {"a known choice",
         "<mc:AlternateContent><mc:Choice Requires='o'><a/><b/></mc:Choice><mc:Fallback><c/></mc:Fallback>"
         "</mc:AlternateContent><d/>",                                                                            "r(a()b()d())"},
        {"an unknown one",
         "<mc:AlternateContent><mc:Choice Requires='n'><a/></mc:Choice><mc:Fallback><c/></mc:Fallback>"
         "</mc:AlternateContent><d/>",                                                                            "r(c()d())"   },
        {"one unknown of two",
         "<mc:AlternateContent><mc:Choice Requires='o n'><a/></mc:Choice></mc:AlternateContent><d/>",             "r(d())"      },
        {"a choice that doesn't say what it requires",
         "<mc:AlternateContent><mc:Choice><a/></mc:Choice><mc:Fallback><c/></mc:Fallback></mc:AlternateContent>", "r(c())"      },
        {"an empty choice",
         "<mc:AlternateContent><mc:Choice Requires='o'/><mc:Fallback><c/></mc:Fallback></mc:AlternateContent>",   "r(c())"      },
        {"one in the other, as the last child of something else",
         "<x><mc:AlternateContent><mc:Choice Requires='o'><mc:AlternateContent><mc:Fallback><a/></mc:Fallback>"
         "</mc:AlternateContent></mc:Choice></mc:AlternateContent></x><d/>",                                      "r(x(a())d())"},
        {"a prefix that an inner element declares again",
         "<x xmlns:mc='http://schemas.openxmlformats.org/markup-compatibility/2006' "
         "xmlns:n='http://schemas.openxps.org/oxps/v1.0'/>"
         "<mc:AlternateContent><mc:Choice Requires='n'><a/></mc:Choice><mc:Fallback><c/></mc:Fallback>"
         "</mc:AlternateContent>",                                                                                "r(x()c())"   },
    };
    for (const auto& [what, content, expected] : cases)
        EXPECT_EQ(Outline(content), expected) << what;
}

TEST(MarkupReader, IsBackAtItsLevelWhereverAReaderStops) {
    MarkupReader reader(vnx::Test::Input("<r><a><b/><c><d/></c></a><e k='1e1'/></r>"));
    ASSERT_TRUE(reader.Next());
    MarkupReader::Children children(reader);
    ASSERT_TRUE(children.Next());
    // The reader goes from a to b, c and d, and the exception leaves it there, two levels below a.
    // Unwinding destroys innermost and inner, after which the outer children have to skip the rest
    // of a and go on with e.
    try {
        MarkupReader::Children inner(reader);
        inner.Next();
        inner.Next();
        MarkupReader::Children innermost(reader);
        innermost.Next();
        VNX_THROW("stop");
    } catch (const Common::Exception&) {
    }
    EXPECT_TRUE(children.Next());
    EXPECT_TRUE(reader.IsElement("e", Vocabulary::e_other));
    // The exponent is understood: 1e1 is 10.
    EXPECT_EQ(reader.GetNumber("k"), 10);
    EXPECT_FALSE(children.Next());
}

TEST(MarkupReader, DoesNotFollowAnyDepth) {
    // Nothing is closed, so reading to the end would give a parsing error. The expected message
    // shows that the limit applies first, before the recursion in Outline can use up the stack.
    const std::string markup = vnx::Test::Repeated("<a>", 100'000);
    MarkupReader reader(vnx::Test::Input(markup));
    ASSERT_TRUE(reader.Next());
    EXPECT_FAILS(Outline(reader), "Exceeds maximum nesting level");
}

}  // namespace
}  // namespace vnx::xps
