#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PDF/Annots/TextInBox.h"
#include "Support/Forms.h"

namespace vnx::PDF::Annots {
namespace {

TEST(TextInBox, BreaksWordsOfLanguagesWithoutBlanks) {
    PDFDoc doc;
    const UString text(u"ab 人人生。人 가가가가");
    const Font font = Font::Create(doc.GetSDFDoc(), "Arial", text);
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(doc.GetSDFDoc());
    writer.WriteElement(builder.CreateTextBegin());
    EXPECT_EQ(LayoutTextInBox(
                  {
                      {0, 0, 44, 60}
    },
                  text, font, 10, builder, &writer),
              UString());
    writer.WriteElement(builder.CreateTextEnd());
    EXPECT_THAT(vnx::Test::RunsOf(writer.End()), testing::MatchesRegex("ab 人人 .*\\|生。人  .*\\|가가가가 .*\\|"));
}

TEST(TextInBox, FillsTheBoxAndReturnsTheRest) {
    const struct {
        const char* what;
        TextBox box;
        const char *text, *runs, *rest;
    } cases[] = {
  // clang-format off
        {"wrapped",         {{0, 0, 50, 24}},     "one two three four", "one  2,14 10|two  2,2 10|", "three four"},
        {"centred",         {{0, 0, 100, 20}, 1}, "abcde",      "abcde 35,8 10|",            ""},
        {"right",           {{0, 0, 100, 20}, 2}, "abcde\n",    "abcde 68,8 10|",            ""},
        {"a tight box",     {{0, 0, 42, 14}},     "one two",    "one two 0,2 10|",           ""},
        {"one as high as the line", {{0, 0, 42, 11}}, "one two", "one two 0,2 10|",          ""},
        {"one as wide as the letter", {{0, 0, 6, 14}}, "a",  "a 0,2 10|",                    ""},
        {"a wide word",     {{0, 0, 22, 40}},     "abcdef g",   "abc 2,28 10|def  2,16 10|g 2,4 10|", ""},
        {"an empty line",   {{0, 0, 50, 35}},     "a\r\n\rb",   "a 2,26 10|b 2,2 10|",      ""},
        {"too narrow",      {{0, 0, 8, 90}},      "ab",         "",                          "ab"},
        {"too low",         {{0, 0, 90, 10}},     "a",          "",                          "a"},
        {"too low, but begun", {{0, 0, 20, 10}, 0, Page::e_0, true}, "a b c", "a  2,2 10|",  "b c"},
        {"on a turned page", {{0, 0, 20, 100}, 2, Page::e_90},  "a", "a 12,92 10|",          ""},
        {"the other way",   {{0, 0, 20, 100}, 0, Page::e_270},  "a", "a 8,98 10|",           ""},
  // clang-format on
    };
    PDFDoc doc;
    const Font font = Font::Create(doc.GetSDFDoc(), Font::e_courier);
    for (const auto& c : cases) {
        ElementBuilder builder;
        ElementWriter writer;
        writer.Begin(doc.GetSDFDoc());
        writer.WriteElement(builder.CreateTextBegin());
        EXPECT_EQ(LayoutTextInBox(c.box, c.text, font, 10, builder, &writer), c.rest) << c.what;
        writer.WriteElement(builder.CreateTextEnd());
        EXPECT_EQ(vnx::Test::RunsOf(writer.End()), c.runs) << c.what;
    }
    EXPECT_EQ(MeasureTextBlock(font, 10, u"é\r\nabc"), CommonRect(0, 0, 18, 24));
    EXPECT_EQ(FindFittingFontSize(
                  {
                      {0, 0, 200, 20}
    },
                  "a", font, 20),
              18);
    EXPECT_EQ(FindFittingFontSize(
                  {
                      {0, 0, 60, 60}
    },
                  "unforget moments", font, 20),
              11)
        << "no word is cut";
    EXPECT_EQ(FindFittingFontSize(
                  {
                      {0, 0, 40, 30}
    },
                  "unforgettable", font, 20),
              9)
        << "but one that no size keeps whole";
    EXPECT_EQ(FindFittingFontSize(
                  {
                      {0, 0, 2, 2}
    },
                  "a", font, 20),
              8);
}

}  // namespace
}  // namespace vnx::PDF::Annots
