#include <gtest/gtest.h>

#include "Common/UString.h"
#include "PDF/Annots/LineBreaker.h"

namespace vnx::PDF::Annots {
namespace {

TEST(LineBreaker, CutsAParagraphIntoLines) {
    const struct {
        const char* what;
        Words words;
        std::u16string_view text;
        double width;
        std::u16string_view lines;
        bool has_cut_word = false;
    } cases[] = {
        {"behind stops with a blank",                 Words::e_stops,  u"one, two.three",               5,                                      u"one, |two.|three|"                                          },
        {"between further blanks",                    Words::e_stops,  u"a    b",                       3,                                      u"a  |  b|"                                                   },
        {"behind leading stops",                      Words::e_stops,  u" ,abc",                        4,                                      u" ,|abc|"                                                    },
        {"blanks that need room",                     Words::e_stops,  u"a b c",                        3,                                      u"a |b c|"                                                    },
        {"but not behind a word as long as the line", Words::e_stops,  u"ab cd",                        2,                                      u"ab |cd|"                                                    },
        {"blanks that need none",                     Words::e_blanks, u"ab   cd",                      2,                                      u"ab   |cd|"                                                  },
        {"only at blanks",                            Words::e_blanks, u"ab,cd ef",                     5,                                      u"ab,cd |ef|"                                                 },
        {"a long word where it stands",               Words::e_blanks, u"a bcdefg h",                   4,                                      u"a bc|defg |h|",                                               true},
        {"a long word on lines of its own",                                           Words::e_stops,                          u"a bcdefg h", 4, u"a |bcde|fg h|",                                                              true},
        {"between ideographs",                                       Words::e_blanks,                                                      u"a 人人。人",                                                                  4,                                                   u"a 人|人。人|"},
        {"not within a character",                        Words::e_blanks,                                       u"e\u0301\U0001F600",                                               1,u"e\u0301|\U0001F600|",                    true},
        {"nothing",                     Words::e_blanks,                                u"",                                                               9,                                                                                                 u"|"                                                                                                        },
    };
    for (const auto& c : cases) {
        LineBreaker breaker(c.text, c.words, [](std::u16string_view text) { return text.size(); });
        std::u16string lines;
        do {
            const bool is_last = breaker.IsLastLine(c.width);
            lines.append(breaker.TakeLine(c.width)) += u'|';
            EXPECT_TRUE(breaker.GetRest().empty() || !is_last) << c.what;
        } while (!breaker.GetRest().empty());
        EXPECT_EQ(UString(lines), UString(c.lines)) << c.what;
        EXPECT_EQ(breaker.HasCutWord(), c.has_cut_word) << c.what;
    }
}

TEST(LineBreaker, MeasuresNoMoreOfALongWordThanALineHolds) {
    const std::u16string word(30'000, u'x');
    size_t num_measured = 0;
    LineBreaker breaker(word, Words::e_blanks, [&](std::u16string_view text) {
        num_measured += text.size();
        return text.size();
    });
    while (!breaker.GetRest().empty())
        breaker.TakeLine(50);
    EXPECT_LT(num_measured, 10 * word.size());
}

}  // namespace
}  // namespace vnx::PDF::Annots
