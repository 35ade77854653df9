/*
 * Reads the same text from memory and through a filter that yields one byte at a time, so that
 * tokens are cut at every possible place. ReadAll turns the parser's rounds of operands and
 * operators into text that can be compared. The other tests cover malformed input, the nesting
 * limit and the search for a word.
 */
#include "Filters/BufFilter.h"
#include "SDF/Describe.h"
#include "SDF/Parser/Parser.h"
#include "Support/Expect.h"

namespace vnx::SDF {
namespace {

using namespace std::literals;
using Test::AsBytes;

/// Puts a seam between any two bytes.
class Trickle : public Filters::BufFilter {
public:
    // The buffer holds a single byte. The text is only viewed, so it must outlive the filter.
    explicit Trickle(std::string_view text) : BufFilter(nullptr, 1, true), m_text(text) {}
    const char* GetName() const override { return "Trickle"; }

protected:
    size_t Process() override {
        if (m_text.empty())
            return 0;
        Buffer()[0] = m_text.front();
        m_text.remove_prefix(1);
        return 1;
    }

private:
    std::string_view m_text;
};

std::string ReadAll(Parser& parser) {
    std::string text;
    // Each round ends at an operator or at the end of the input, and its operands are dropped
    // before the next. "1 m" gives "1 m;;", where the second semicolon is the empty round at the
    // end.
    for (bool goes_on = true; goes_on; parser.ClearStack()) {
        goes_on = parser.ReadOperands();
        for (size_t i = 0; i < parser.GetOperandCount(); ++i)
            text += Test::Describe(*parser.GetOperand(i)) + ' ';
        text += std::string(parser.GetToken()) + ';';
    }
    return text;
}

// Malformed numbers such as "1e5" count as 0. An octal escape takes three digits and keeps the low
// byte, so \7777 is \xFF and a "7". An odd hexadecimal digit is filled up with 0, so <41 42 4>
// ends in 0x40, "@". Of equal keys the last wins, and arrays left open are closed by ">>", by an
// operator or by the end.
TEST(Parser, ReadsTheSameFromMemoryAndAcrossWindows) {
    // clang-format off
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"1 -2.5 +3 -.5 4. 12345678901234 m", "1 -2.5 3 -0.5 4 12345678901234 m;;"},
        {"1.5.3 1e5 + . -", "0 0 0 0 0 ;"},
        {"--5 7.0-3 ---", "-5 7 0 ;"},
        {"true false null truex f", "true false null truex;f;;"},
        {"/A#20B/A#2 /#/ /\xE9", "/A B /A#2 /# / /\xE9 ;"},
        {"(a\\(b)(a(b)c)(\\101\\7777)(a\r\nb\\\r\nc\\n\\q)",
         "(a(b) (a(b)c) (A\xFF"
         "7) (a\nbc\nq) ;"},
        {"<41 42 4><>< 4%c\n1 >", "(AB@) () (A) ;"},
        {"<</B 1/A 2/B 3/LongKeyName2 4/LongKeyName1 5>>", "<</A 2/B 3/LongKeyName1 5/LongKeyName2 4>> ;"},
        {"[[]<<>>%x]\r1]", "[[] <<>> 1] ;"},
        {"[1 2", "[1 2] ;"},
        {"[1 [2 endobj 3", "[1 [2]] endobj;3 ;"},
        {"<</A[1>>x", "<</A [1]>> x;;"},
        {"{1}", "{;1 };;"},
    };
    // clang-format on
    for (const auto& [input, expected] : cases) {
        Parser whole(AsBytes(input));
        EXPECT_EQ(ReadAll(whole), expected) << input;
        Trickle trickle(input);
        Parser piecemeal(trickle);
        EXPECT_EQ(ReadAll(piecemeal), expected) << input;
    }
}

TEST(Parser, SaysWhatIsMalformed) {
    // clang-format off
    const std::pair<std::string, const char*> cases[] = {
        {")", "')' is not matched"},
        {"<</A 1> x", "'<<' is not matched"},
        {"<</A>>", "should be even"},
        {"<<1 2>>", "Bad key"},
        {"<4G>", "Bad String"},
        {"<41", "Bad String"},
        {"(a(b)", "Corrupt string"},
        {"(a\\", "Corrupt string"},
        {std::string(1000, '['), "Exceeds maximum nesting level"},
    };
    // clang-format on
    for (const auto& c : cases) {
        Parser parser(AsBytes(c.first));
        EXPECT_FAILS(parser.ReadOperands(), c.second);
    }

    // One bracket fewer than in the last case above is still allowed, which fixes the limit
    // exactly.
    const std::string deepest(999, '[');
    Parser parser(AsBytes(deepest));
    EXPECT_NO_THROW(parser.ReadOperands());
}

TEST(Lexer, FindsAWordWhereverItLies) {
    for (size_t offset = 0; offset < 40; ++offset) {
        // "endstre" matches before the "n" breaks it off, and the real word starts at the last "e"
        // of that match. A search that went on behind the mismatch would miss it. The offsets and
        // the filling behind the word vary its place and the length of the text.
        const std::string text = std::string(offset, 'x') + "endstrendstreamY" + std::string(offset % 3 * 20, 'x');
        Trickle trickle(text);
        for (Lexer lexer : {Lexer(AsBytes(text)), Lexer(trickle)}) {
            ASSERT_TRUE(lexer.SkipPast("endstream")) << offset;
            EXPECT_EQ(lexer.GetByte(), 'Y');
            EXPECT_FALSE(lexer.SkipPast("endstream"));
        }
    }
}

}  // namespace
}  // namespace vnx::SDF
