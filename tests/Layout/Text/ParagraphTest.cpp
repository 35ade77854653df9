/*
 * Places paragraphs in small regions of ten characters by four lines and compares the lines that
 * come out. The cases cover where lines may break, text from right to left, tabs, alignment and
 * indents, paragraphs nested in others and lines too high for their region. Most tests change the
 * style of the fixture first and then call Place, which makes a new paragraph from it. Two go
 * below that level, to the glyphs chosen for characters and to the validation of text.
 */
#include <gmock/gmock.h>

#include "Layout/PlacementTest.h"

namespace vnx::Layout {
namespace {

using ParagraphTest = PlacementTest;

TEST_F(ParagraphTest, BreaksLines) {
    const struct {
        const char *what, *text, *expected;
    } cases[] = {
        {"at blanks, which vanish",        "Hello nice   world",   "0,0 Hello nice|0,1 world"         },
        {"before hyphens",                 "Hello-nice-world",     "0,0 Hello-nice|0,1 -world"        },
        {"before blanks that don't fit",   "1234567890 x",         "0,0 1234567890|0,1 x"             },
        {"within a long word",             "x 1234567890123",      "0,0 x|0,1 1234567890|0,2 123"     },
        {"at line ends of any kind",       "a\r\nb\n\rc\rd",       "0,0 a|0,1 b|0,2 c|0,3 d"          },
        {"keeping empty lines",            "a\n\nb",               "0,0 a|0,2 b"                      },
        {"once behind padding",            "a                \nb", "0,0 a         |0,1 b"             },
        {"keeping indents",                "a\n  b",               "0,0 a|0,1   b"                    },
        {"before ideographs",              "123456789漢字",      "0,0 123456789|0,1 漢字"         },
        {"but not before their full stop", "123456漢字。",      "0,0 123456|6,0 漢|0,1 字。"    },
        {"not behind an opening bracket",  "1234567漢（字）",  "0,0 1234567|7,0 漢|0,1 （字）"},
        {"not behind dashes and arrows",   "12 456—8→90",      "0,0 12|0,1 456—8→90"          },
        {"not within an accented letter",  "123456789e\xCC\x81",   "0,0 123456789e\xCC\x81"           },
        {"into the next region",           "1\n2\n3\n4\n5",        "0,0 1|0,1 2|0,2 3|0,3 4/0,0 5"    },
        {"at form feeds",                  "\fa\f\fb\nc\f",        "/0,0 a//0,0 b|0,1 c"              },
        {"at a form feed behind padding",  "a                \fb", "0,0 a         /0,0 b"             },
    };
    for (const auto& c : cases)
        EXPECT_EQ(Place(c.text), c.expected) << c.what;
    // Thai has no blanks between words, so the break must come from knowing the words. Only the
    // end is compared, since the pieces of the first line depend on the fonts at hand.
    EXPECT_THAT(Place("12345ชาวโลก"), testing::EndsWith("|0,1 โลก")) << "between Thai words, in whatever font";
}

// The expected texts are written as seen from left to right, so right-to-left words appear
// reversed, and Arabic letters in their joined forms.
TEST_F(ParagraphTest, SetsArabicFromTheRight) {
    m_style.SetSpacesPerTab(4);
    // The direction is chosen anew behind each line end. The second line begins with Latin letters
    // and stays at the left, the others begin at the right. There a tab counts from the right
    // edge: "ab" ends four characters before it, at 6, and so begins at 4.
    EXPECT_EQ(Place("دار (12) a\nab دار\nدار\tab"), "0,0 a (12) ﺭﺍﺩ|0,1 ab ﺭﺍﺩ|7,2 ﺭﺍﺩ|4,2 ab");
    // Digits and stops don't decide the direction, so the first Hebrew letter does. It holds for
    // the whole text up to the line end, including the line that begins with 12345.
    EXPECT_EQ(Place("1.\tדג\n12345 678 דג x."), "8,0 .1|4,0 גד|1,1 678 12345|5,2 .x |8,2 גד")
        << "as the first letter of the paragraph says";
    // With this rule the line runs from the left although its first letter is Hebrew, and the
    // blanks in front stay.
    m_style.SetLineBreakingRule(LineBreakCode);
    EXPECT_EQ(Place("  דג (\nx"), "0,0   |2,0 גד|3,0  (|0,1 x") << "source files keep their indents";
}

// With own stops, the text behind the tab is measured before it is placed: "bc" for a right stop
// at 9 begins at 7, and "bcde" centred on 5 begins at 3. "bcdefg" would have to begin at -1 for a
// right stop at 5, so it follows "a" directly. Without own stops, tabs go to 3, 6 and 9, and a
// fourth one goes to the next line.
TEST_F(ParagraphTest, FollowsTabs) {
    // Positions of tabs are in units, not in points.
    const auto stop = [](int characters, TabDirection alignment) {
        return Tab{.position = characters * e_char_width, .alignment = alignment};
    };
    const struct {
        const char* what;
        std::vector<Tab> stops;
        const char *text, *expected;
    } cases[] = {
        {"to every third blank",      {},                             "a\tb\n\tc",             "0,0 a|3,0 b|3,1 c"},
        {"into the next line",        {},                             "a\t\t\t\tb\n\t\t\t\tc", "0,0 a|0,1 b|0,3 c"},
        {"to the left of its text",   {stop(5, TabDirectionLeft)},    "a\tbc",                 "0,0 a|5,0 bc"     },
        {"to the right of its text",  {stop(9, TabDirectionRight)},   "a\tbc",                 "0,0 a|7,0 bc"     },
        {"to the end of the line",    {stop(10, TabDirectionRight)},  "a\tbc",                 "0,0 a|8,0 bc"     },
        {"to the middle of its text", {stop(5, TabDirectionCenter)},  "a\tbcde",               "0,0 a|3,0 bcde"   },
        {"unless that is too long",   {stop(5, TabDirectionRight)},   "a\tbcdefg",             "0,0 a|1,0 bcdefg" },
        {"decimal stops: nowhere",    {stop(5, TabDirectionDecimal)}, "a\tbc",                 "0,0 a|1,0 bc"     },
    };
    m_style.SetSpacesPerTab(3);
    for (const auto& c : cases) {
        // Replaces the stops of the case before, also by none.
        m_style.SetTabStops(c.stops);
        EXPECT_EQ(Place(c.text), c.expected) << c.what;
    }
}

// A line of code that is too long continues one tab further in, here at 2. "67890 abcd" would need
// ten characters behind that indent, so it breaks once more. "ef" follows a real line end and
// starts at 0.
TEST_F(ParagraphTest, ContinuesCodeWithATab) {
    m_style.SetSpacesPerTab(2);
    m_style.SetLineBreakingRule(LineBreakCode);
    EXPECT_EQ(Place("12345 67890 abcd\nef"), "0,0 12345|2,1 67890|2,2 abcd|0,3 ef");
}

TEST_F(ParagraphTest, AlignsAndIndents) {
    const auto place = [&](TextJustification justification) {
        m_style.SetJustificationMode(justification);
        return Place("abcde fghi jk");
    };
    EXPECT_EQ(place(TextJustifyRight), "0,0 abcde fghi|8,1 jk");
    EXPECT_EQ(place(TextJustifyCenter), "0,0 abcde fghi|4,1 jk");
    // Seven characters remain, so "abcde" moves in by 2 and "fghi jk" fits exactly.
    m_style.SetEndIndent(ToPoints(3 * e_char_width));
    EXPECT_EQ(place(TextJustifyRight), "2,0 abcde|0,1 fghi jk");

    // One character less leaves six, and "fghi jk" no longer fits on a line.
    m_style.SetStartIndent(ToPoints(e_char_width));
    m_style.SetSpaceBefore(5);
    m_style.SetSpaceAfter(7);
    EXPECT_EQ(place(TextJustifyLeft), "0,0 abcde|0,1 fghi|0,2 jk");
    EXPECT_EQ(m_shape.margin[eLeftDir], e_char_width);  // it is for the parent to move the paragraph
    EXPECT_EQ(m_shape.margin[eUpDir], 200);
    // The style asks for 7 points, or 280 units. Of the 1600 in the region, 200 above and three
    // lines of 400 leave just 200.
    EXPECT_EQ(m_shape.margin[eDownDir], 200);  // what is left of the region
}

// Two runs of the same style come out as one piece, so a word split between them isn't broken. The
// blank before "world" vanishes at the break, and the underline and the strike-through each take
// one rule.
TEST_F(ParagraphTest, JoinsTextsOfOneStyle) {
    SimpleParagraph paragraph(m_document, m_style);
    paragraph.AddTextRun("Hello ni");
    paragraph.AddTextRun("ce");
    paragraph.AddTextRun(" world").GetStyle().SetUnderline(true).SetStrikeThrough(true);
    EXPECT_EQ(Place(paragraph), "0,0 Hello nice|0,1 world");
    EXPECT_EQ(m_num_rules, 2);
}

// A nested paragraph needs a tab in front of it, and Validate refuses one without. Asking twice
// reports the error once.
TEST_F(ParagraphTest, HoldsParagraphsBehindTabs) {
    SimpleParagraph paragraph(m_document, m_style);
    paragraph.AddTextRun("1.");
    SimpleParagraph& nested = paragraph.AddParagraph();
    nested.AddTextRun("one\ntwo\nthree\nfour\nfive");
    std::vector<std::string> errors;
    EXPECT_FALSE(paragraph.Validate(errors));
    EXPECT_FALSE(paragraph.Validate(errors));
    EXPECT_EQ(errors.size(), 1u);

    paragraph.GetTextRuns()[0]->SetText("1.\t");
    m_style.SetSpacesPerTab(4);
    // The paragraph has its own copy of the style, so a change of m_style has to be assigned to
    // it.
    paragraph.GetStyle() = m_style;
    EXPECT_TRUE(paragraph.Validate(errors));
    // All lines of the nested paragraph begin at the tab stop, also the one in the next region.
    EXPECT_EQ(Place(paragraph), "0,0 1.|4,0 one|4,1 two|4,2 three|4,3 four/4,0 five");
}

// A text without characters, and a paragraph without texts, show nothing but are still one line
// high.
TEST_F(ParagraphTest, GivesAnEmptyTextALine) {
    EXPECT_EQ(Place(""), "");
    EXPECT_EQ(m_shape.extent[eUpDir], e_line_height);
    SimpleParagraph paragraph(m_document, m_style);
    EXPECT_EQ(Place(paragraph), "");
    EXPECT_EQ(m_shape.extent[eUpDir], e_line_height);
}

// A line of 50 points can't fit into 40 anywhere. It is placed nevertheless, one to a region,
// because waiting for more room would never end.
TEST_F(ParagraphTest, PlacesALineThatIsHigherThanTheColumn) {
    m_style.SetLineHeightExact(50);
    EXPECT_EQ(Place("a\nb"), "0,0 a/0,0 b");
}

TEST_F(ParagraphTest, ShowsABoxForWhatNoFontHas) {
    struct GlyphLog : iContentHandler {
        void ShowGlyphs(std::span<const ShapedGlyph> shown) override {
            for (const ShapedGlyph& glyph : shown)
                glyphs.push_back(glyph.glyph);
        }
        std::vector<uint32_t> glyphs;
    };
    const auto show = [&](std::string_view text) {
        // Declared before the faces that use it, so it is destroyed after them.
        FT::FreeTypeLibrary library;
        TextFaces faces(m_document, library);
        GlyphLine line;
        // AddCharacter returns the offset behind what it has read, which is what moves this loop
        // on.
        for (size_t offset = 0; offset < text.size();)
            offset = faces.GetFont(m_style).AddCharacter(text, offset, line);
        GlyphLog log;
        line.Show(text, log);
        return log.glyphs;
    };
    // Drawn from a real character, so the checks below compare with whatever glyph the font has
    // for it.
    const std::vector<uint32_t> box = show("□");
    EXPECT_EQ(show("\uF8A0"), box);
    EXPECT_NE(show("😀"), box);
    // A variation selector, a zero-width no-break space and a control character are invisible, so
    // they must not turn into boxes.
    EXPECT_EQ(show("\U000E0100\uFEFF\x1A"), std::vector<uint32_t>());
    // An accent behind a missing character doesn't take the place of the box.
    EXPECT_EQ(show("\uF8A0\u0301").front(), box.front());
}

// 0xE9 would have to be followed by further bytes in UTF-8, but the text ends there. Validate
// finds this without placing anything.
TEST_F(ParagraphTest, RefusesBadText) {
    std::vector<std::string> errors;
    SimpleParagraph paragraph(m_document, m_style);
    paragraph.AddTextRun("ab\xE9");
    EXPECT_FALSE(paragraph.Validate(errors));
    EXPECT_THAT(errors, testing::ElementsAre("Bad text run! Not valid utf8."));
}

}  // namespace
}  // namespace vnx::Layout
