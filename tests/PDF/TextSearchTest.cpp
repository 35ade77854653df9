#include <map>
#include <set>

#include "PDF/OCG/Context.h"
#include "PDF/PDFDoc.h"
#include "PDF/TextSearch.h"
#include "Support/Expect.h"
#include "Support/TextDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using namespace std::string_literals;
using enum TextSearch::SearchMode;
using enum TextSearch::ResultCode;

struct Search : TextSearch {
    ResultCode Step() { return Run(page_num, found, ambient, highlights); }

    /// What the next runs give: "2:text" for a hit, "2." for the end of a page.
    std::string Steps(int count = 20) {
        std::string steps;
        for (ResultCode code; count-- > 0 && (code = Step()) != e_done;)
            steps += (steps.empty() ? "" : " ") + std::to_string(page_num) + (code == e_page ? "." : ":") +
                     found.ConvertToUtf8();
        return steps;
    }

    int page_num = 0;
    UString found, ambient;
    Highlights highlights;
};

TEST(TextSearch, Finds) {
    // clang-format off
    const struct {
        const char *what, *text, *pattern;
        uint32_t mode;
        const char* expected;
    } cases[] = {
        {"in any case", "abc Abc ABC", "aBC", 0, "1:abc 1:Abc 1:ABC"},
        {"in one case", "abc Abc ABC", "Abc", e_case_sensitive, "1:Abc"},
        {"upward", "abc Abc ABC", "abc", e_search_up, "1:ABC 1:Abc 1:abc"},
        {"without overlaps", "aaAA", "aa", 0, "1:aa 1:AA"},
        {"over a line's end", "one two\nthree four", "two   three", 0, "1:two three"},
        {"a split word", "an exam-\nple, exam-ple", "example", 0, "1:exam-ple"},
        {"a hyphen", "e-mail email E-\nmail em-ail", "e-mail", 0, "1:e-mail 1:E-mail"},
        {"a hyphen in a split word", "Sea-Wat-\nson, Sea-\nWatson, SeaWatson", "sea-watson", 0,
         "1:Sea-Wat-son 1:Sea-Watson"},
        {"a soft hyphen", "e-mail email", "e\u00ADmail", 0, "1:e-mail 1:email"},
        {"soft hyphens at the ends", "a-b-c", "\u00ADb\u00AD", 0, "1:b"},
        {"hyphens at the ends", "a -x- b x-", "-x", 0, "1:-x"},
        {"a number behind a hyphen", "2-22 2", "22", 0, "1:22"},
        {"a number before a hyphen", "22-2 2", "22", e_search_up, "1:22"},
        {"whole words that overlap others", "xa a a", "a a", e_whole_word, "1:a a"},
        {"before a last hyphen", "the end-", "end", 0, "1:end"},
        {"only hyphens", "a--b-c", "--", 0, "1:--"},
        {"whole words", "concatenate Cat. bob-CAT cats", "cat", e_whole_word, "1:Cat 1:CAT"},
        {"curly quotes", "it\2s", "it's", 0, "1:it\xE2\x80\x99s"},
        {"a ligature", "o\1ce", "office", 0, "1:office"},
        {"an expression", "a1 B22 c-3", "[a-b]\\d+|-", e_reg_expression, "1:a1 1:B22 1:-"},
        {"an expression upward", "a1 B22 c3", "[a-z]\\d+", e_reg_expression | e_search_up | e_case_sensitive,
         "1:c3 1:a1"},
        {"no empty matches", "b aa ba", "a*", e_reg_expression | e_whole_word, "1:aa"},
    };
    // clang-format on
    for (const auto& c : cases) {
        const auto doc = MakeTextDoc({Lines(c.text)});
        Search search;
        ASSERT_TRUE(search.Begin(*doc, c.pattern, c.mode)) << c.what;
        EXPECT_EQ(search.Steps(), c.expected) << c.what;
    }
}

TEST(TextSearch, FindsWordsOfAnyLanguage) {
    const auto doc = MakeUnicodeDoc({u"Größe STRASSE Ёлка ёлка", u"IŞIK ışık İSTANBUL", u"Nguye\u0302\u0303n Nguyễn",
                                     u"ΚΟΣΜΟΣ κόσμος", u"test \u05DD\u05DC\u05D5\u05E2 \u05DD\u05D5\u05DC\u05E9",
                                     u"a\u200Bb", u"\uFE91\uFEE0 \uFF12\uFF10 \u2F63", u"\u6771 \u4EAC \u5927",
                                     u"\u0E17\u0E35\u0E48 \u0E19", u"\u0E44\u0E17\u0E22", u"Waſ\u2E17", u"ſer"});
    // clang-format off
    const struct {
        const char16_t* pattern;
        uint32_t mode;
        const char16_t* expected;
    } cases[] = {
        {u"GRÖSSE", 0, u"Größe"},
        {u"straße", e_whole_word, u"STRASSE"},
        {u"ЁЛКА", 0, u"Ёлка|ёлка"},
        {u"ёлка", e_case_sensitive, u"ёлка"},
        {u"ışık", 0, u"IŞIK|ışık"},
        {u"istanbul", 0, u"İSTANBUL"},
        {u"NGUYỄN", e_whole_word, u"Nguye\u0302\u0303n|Nguyễn"},
        {u"nguye\u0302\u0303n", 0, u"Nguye\u0302\u0303n|Nguyễn"},
        {u"Ngu.*?e\u0302\u0303n", e_reg_expression, u"Nguye\u0302\u0303n|Nguyễn"},
        {u"nguyen", 0, u""},
        {u"κοσμοσ", 0, u"ΚΟΣΜΟΣ"},
        {u"\u05E9\u05DC\u05D5\u05DD\u00A0\u05E2\u05D5", 0, u"\u05E9\u05DC\u05D5\u05DD \u05E2\u05D5"},
        {u"ab\u200D", 0, u"a\u200Bb"},
        {u"\u0644\u0628", 0, u"\uFEE0\uFE91"},
        {u"20 \u751F", 0, u"\uFF12\uFF10 \u2F63"},
        {u"\u6771\u4EAC", e_whole_word, u"\u6771 \u4EAC"},
        {u"\u4EAC \u5927", 0, u"\u4EAC \u5927"},
        {u"\u0E19\u0E44\u0E17\u0E22", 0, u"\u0E19 \u0E44\u0E17\u0E22"},
        {u"\u0E48\u0E19", 0, u""},
        {u"wasser", e_whole_word, u"Waſ\u2E17ſer"},
    };
    // clang-format on
    for (const auto& c : cases) {
        Search search;
        ASSERT_TRUE(search.Begin(*doc, c.pattern, c.mode));
        UString all;
        while (search.Step() == e_found)
            all += (all.Empty() ? UString() : UString("|")) + search.found;
        EXPECT_EQ(all, c.expected) << UString(c.pattern).ConvertToUtf8();
    }
}

TEST(TextSearch, FindsKoreanWhereverALineEnds) {
    const auto doc = MakeUnicodeDoc({u"주식회사 한", u"국전자 김", u"민수 씨"});
    const std::pair<const char*, const char*> cases[] = {
        {"한국전자",              "1:한 국전자"             },
        {"한 국전자",             "1:한 국전자"             },
        {"주식회사 한국전자", "1:주식회사 한 국전자"},
        {"주식회사한국전자",  ""                            },
        {"전자 김민수",          "1:전자 김 민수"         },
        {"김민수 ",                "1:김 민수"                },
        {"민 수",                   ""                            },
    };
    for (const auto& [pattern, expected] : cases) {
        Search search;
        search.Begin(*doc, UString::FromUtf8(pattern), 0);
        EXPECT_EQ(search.Steps(), expected) << pattern;
    }
}

TEST(TextSearch, WalksThePages) {
    const auto doc = MakeTextDoc({Lines("x1"), "", Lines("x3 y x4"), Lines("y")});
    Search search;
    const auto walk = [&](const char* pattern, uint32_t mode, int first = -1, int last = -1) {
        return search.Begin(*doc, pattern, e_reg_expression | mode, first, last) ? search.Steps(8) : "refused";
    };
    EXPECT_EQ(walk("x.", e_page_stop), "1:x1 1. 2. 3:x3 3:x4 3. 4.");
    EXPECT_EQ(search.GetCurrentPage(), 0);
    EXPECT_EQ(walk("x.", e_page_stop | e_search_up, 2, 4), "4. 3:x4 3:x3 3. 2.");
    for (const auto& [first, last] : {
             std::pair(3, 2), {0, 4},
               {1, 5}
    })
        EXPECT_EQ(walk("x.", 0, first, last), "refused");
    EXPECT_FAILS(search.Step(), "The instance hasn't been initialized yet.");

    search.SetWrapAround(true);
    search.Begin(*doc, "x", 0);
    search.SetCurrentPage(3);
    EXPECT_EQ(search.Steps(), "3:x 3:x 1:x");
    search.SetMode(e_page_stop);
    EXPECT_EQ(search.Steps(), "3:x 3:x 3. 4. 1:x 1. 2.");
    search.SetMode(0);
    search.SetPattern("nowhere");
    EXPECT_EQ(search.Step(), e_done);
    EXPECT_EQ(search.GetProgress(), 1);
}

TEST(TextSearch, EndsWherePagesHaveGoneMeanwhile) {
    const auto doc = MakeTextDoc({Lines("x"), Lines("x"), Lines("x")});
    TextSearch search;
    search.Begin(*doc, "x", 0);
    int page = 0;
    UString found, around;
    Highlights hit;
    EXPECT_EQ(search.Run(page, found, around, hit), TextSearch::e_found);
    doc->PageRemove(doc->PageFind(3));
    EXPECT_EQ(search.Run(page, found, around, hit), TextSearch::e_found);
    EXPECT_EQ(search.Run(page, found, around, hit), TextSearch::e_done);
}

TEST(TextSearch, GoesOnFromTheSamePlaceAfterAChange) {
    const auto doc = MakeTextDoc({Lines("cat Cat - - - - CAT dog")});
    Search search;
    search.Begin(*doc, "cat", 0);
    EXPECT_EQ(search.Steps(2), "1:cat 1:Cat");
    search.SetMode(e_search_up);
    EXPECT_EQ(search.Steps(1), "1:cat");
    search.SetMode(0);
    EXPECT_EQ(search.Steps(1), "1:Cat");
    search.SetMode(e_reg_expression);
    search.SetPattern("do");
    EXPECT_EQ(search.Steps(1), "1:do");
    search.SetMode(0);  // without its hyphens the text ends before this place
    EXPECT_EQ(search.Steps(), "");
}

TEST(TextSearch, GivesTheTextAround) {
    const auto doc = MakeTextDoc({Lines("one two three hit a b c d e f g h i j k")});
    Search search;
    search.Begin(*doc, "hit", e_ambient_string);
    search.Step();
    EXPECT_EQ(search.ambient, UString("three hit a b c d e f g h i"));
}

TEST(TextSearch, HighlightsOutliveTheSearchAndItsPage) {
    const auto doc = MakeTextDoc({Lines("a big red\nbus stops"), Lines("  big red bus", 100)});
    for (const bool right_to_left : {false, true}) {
        Highlights all;
        {
            Search search;
            search.SetRightToLeftLanguage(right_to_left);
            search.Begin(*doc, right_to_left ? "red" : "big red bus", e_highlight);
            ASSERT_EQ(search.Step(), e_found);
            all = search.highlights;
            ASSERT_EQ(search.Step(), e_found);
            all.Add(search.highlights);
        }
        std::vector<int> edges;
        for (all.Begin(*doc); all.HasNext(); all.Next())
            for (const QuadPoint& quad : all.GetCurrentQuads())
                edges.insert(edges.end(), {all.GetCurrentPageNumber(), int(std::min(quad.p1.x, quad.p2.x) / 6 - 1)});
        EXPECT_EQ(edges, right_to_left ? std::vector({1, 6, 2, 6}) : std::vector({1, 2, 1, 0, 2, 2}));
    }
}

/// A page with a word in each place that a reader may see or not, beyond its crop and media boxes, too.
std::unique_ptr<PDFDoc> MakeDocOfHiddenWords(const std::string& page_entries = "") {
    const std::string font = "/Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Courier>>>>";
    const auto appearance = [&](const char* word, const char* box = "0 0 60 10") {
        return Stream("/BBox ["s + box + "] /Resources <<" + font + ">>", "/F 10 Tf 0 2 Td ("s + word + ") Tj");
    };
    const auto show = [](int x, int y, const char* word) {
        return "BT /F 10 Tf " + std::to_string(x) + ' ' + std::to_string(y) + " Td (" + word + ") Tj ET ";
    };
    auto objects =
        OnePage(show(10, 80, "word1") + show(120, 80, "word2") + show(10, 500, "word3") + "/OC /Off BDC " +
                    show(13, 80, "word4") + "EMC " + show(10, 50, "word5"),
                font + "/Properties <</Off 5 0 R>>",
                {"/Type /OCG /Name (layer)", appearance("word6"), appearance("word7"), appearance("word8", "0 0 0 0")},
                "/MediaBox [0 0 200 200] /CropBox [0 0 100 100] /Annots [<</Subtype /Stamp /F 2 /Rect [10 30 70 40] "
                "/AP <</N 7 0 R>>>> <</Subtype /Widget /Rect [10 10 70 20] /AP <</N 6 0 R>>>> "
                "<</Subtype /Stamp /Rect [0 0 0 0] /AP <</N 8 0 R>>>>] " +
                    page_entries);
    objects[0] += " /OCProperties <</OCGs [5 0 R] /D <</OFF [5 0 R]>>>>";
    return MakeDoc(objects);
}

TEST(TextSearch, ReachesAsFarAsItsScope) {
    const struct {
        TextSearch::Scope scope;
        std::set<std::string> expected;
    } cases[] = {
        {TextSearch::e_content,    {"word1", "word4", "word5"}                                             },
        {TextSearch::e_displayed,  {"word1", "word5", "word6"}                                             },
        {TextSearch::e_everything, {"word1", "word2", "word3", "word4", "word5", "word6", "word7", "word8"}},
    };
    for (const char* rotation : {"", "/Rotate 90"}) {
        const auto doc = MakeDocOfHiddenWords(rotation);
        std::map<std::string, std::set<Highlights::Highlight>> places;
        for (const auto& c : cases) {
            Search search;
            search.SetScope(c.scope);
            search.Begin(*doc, "word\\d", e_reg_expression | e_highlight);
            std::set<std::string> found;
            while (search.Step() == e_found) {
                const std::string word = search.found.ConvertToUtf8();
                found.insert(word);
                // An offset means the same in all scopes, and stored highlights find each place.
                EXPECT_EQ(places.emplace(word, search.highlights.GetEntries()).first->second,
                          search.highlights.GetEntries());
                Highlights stored;
                for (const Highlights::Highlight& entry : search.highlights.GetEntries())
                    stored.Add(entry);
                ASSERT_EQ(stored.GetRuns(*doc).size(), 1u) << word;
                EXPECT_EQ(stored.GetRuns(*doc)[0].text, search.found) << word;
            }
            EXPECT_EQ(found, c.expected) << c.scope;
        }
    }
}

TEST(TextSearch, MarksNothingOfALayerThatIsOffAmidAWord) {
    auto objects = OnePage("BT /F 10 Tf 10 50 Td (ab) Tj /OC /Off BDC (XX) Tj EMC 1 0 0 1 22 50 Tm (cd) Tj ET",
                           "/Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Courier>>>> /Properties <</Off 5 0 R>>",
                           {"/Type /OCG /Name (layer)"});
    objects[0] += " /OCProperties <</OCGs [5 0 R] /D <</OFF [5 0 R]>>>>";
    const auto doc = MakeDoc(objects);
    Search search;
    search.SetScope(TextSearch::e_displayed);
    search.Begin(*doc, "abcd", e_highlight);
    ASSERT_EQ(search.Step(), e_found);
    const std::set<Highlights::Highlight> expected = {
        {1, 0, 2},
        {1, 4, 2}
    };
    EXPECT_EQ(search.highlights.GetEntries(), expected);

    OCG::Context layers(doc->GetOCGConfig());
    layers.ResetStates(true);
    search.SetScope(TextSearch::e_displayed, &layers);
    search.SetPattern("XX");
    EXPECT_EQ(search.Step(), e_found);
}

TEST(TextSearch, LeavesTheOwnersFlagAlone) {
    const auto doc = MakeTextDoc({Lines("x")});
    Common::CancelFlag cancel = true;
    Search search;
    search.SetCancelFlag(&cancel);
    search.Begin(*doc, "x", 0);
    EXPECT_EQ(search.Step(), e_cancelled);
    EXPECT_TRUE(cancel);
    cancel = false;
    search.Cancel();
    EXPECT_EQ(search.Step(), e_found);
}

TEST(TextSearch, ReportsBadExpressions) {
    const auto doc = MakeTextDoc({Lines(std::string(45, 'a'))});
    Search search;
    EXPECT_FAILS(search.Begin(*doc, "(a", e_reg_expression), "Bad regular expression");
    search.Begin(*doc, "(a+)+b", e_reg_expression);
    EXPECT_FAILS(search.Step(), "too complex");
}

}  // namespace
}  // namespace vnx::PDF
