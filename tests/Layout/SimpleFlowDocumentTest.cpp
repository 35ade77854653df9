/*
 * Paginates whole documents and compares the pages as strings, with the texts and their places in
 * points. The fixture prepares a small page with round numbers, Add appends paragraphs to the
 * current section, and Paginate runs the document through a fresh log. Sections, columns, headers
 * and footers are then varied to see where text goes. The last test needs no document and works
 * out column widths alone.
 */
#include <gtest/gtest.h>

#include "Layout/SimpleFlowDocument.h"
#include "Layout/Text/SimpleParagraph.h"
#include "Support/Expect.h"

namespace vnx::Layout {
namespace {

/// The texts of each page, with the point where they begin: "[a@10,20 b@10,30][]".
struct PageLog : iContentHandler {
    void BeginPage(int32_t width, int32_t height) override {
        m_size = {width, height};
        m_pen = {};
        m_log += '[';
    }
    // All moves on a page have to cancel out by its end, so this holds for each page of each test
    // here.
    void EndPage() override {
        EXPECT_EQ(m_pen, IntVec2()) << "the moves don't add up to nothing";
        m_log += ']';
    }
    void Move(IntVec2 by) override { m_pen += by; }
    void DrawLine(IntVec2 by) override { m_pen += by; }
    void SetRunText(std::string_view text) override { m_text = text; }
    void ShowGlyphs(std::span<const ShapedGlyph>) override {
        // Relies on BeginPage having written a bracket, since back() must not be called on an
        // empty string. The pen is divided by 40 to get points.
        m_log += (m_log.back() == '[' ? "" : " ") + m_text + '@' + std::to_string(m_pen.x / 40) + ',' +
                 std::to_string(m_pen.y / 40);
    }

    IntVec2 m_size, m_pen;
    std::string m_text, m_log;
};

/// Pages of 100 by 60 points with margins of 10, which hold four lines.
struct FlowDocument : testing::Test {
    // A height of 60 less two margins of 10 leaves 40, which is four lines of 10. The first line
    // shows up at 20, the margin plus its own height.
    FlowDocument() {
        m_document.DefaultParagraphStyle().SetFontFace("DejaVu Sans Mono").SetPointSize(8);
        m_document.DefaultParagraphStyle().SetLineHeightExact(10);
        SimpleSectionDescription& pages = m_description.DefaultSectionDescription();
        pages.page_width = 100;
        pages.page_height = 60;
        pages.SetMargins(10, 10, 10, 10);
    }

    void Add(std::string text) { m_document.AddParagraph().AddTextRun(std::move(text)); }
    std::string Paginate() {
        PageLog log;
        m_document.Paginate(m_description, log);
        return log.m_log;
    }

    SimpleFlowDocument m_document;
    PaginationDescription m_description;
};

// The inserted paragraph goes right behind the first one, ahead of "c", which was added earlier.
// It fills the page, so "d" starts the next one.
TEST_F(FlowDocument, PutsParagraphsBelowEachOther) {
    Add("a\nb");
    Add("c");
    m_document.AddParagraphAfter(*m_document.CurrentSection().FirstChild()).AddTextRun("between");
    Add("d\ne");
    EXPECT_EQ(Paginate(), "[a@10,20 b@10,30 between@10,40 c@10,50][d@10,20 e@10,30]");
}

// Even without content there is one page, not none.
TEST_F(FlowDocument, AnEmptyOneHasAPage) { EXPECT_EQ(Paginate(), "[]"); }

// Of the 80 points between the margins, 20 go to the gap and the other 60 are shared 1 to 2. The
// second column thus begins at 10 + 20 + 20 = 50. Text fills the first column before the second,
// and the ninth line needs a new page.
TEST_F(FlowDocument, FillsColumns) {
    m_document.CurrentSection().m_columns = {
        {.percentage_width = 1, .space_after = 20},
        {.percentage_width = 2                    }
    };
    Add("a\nb\nc\nd\ne\n1\n2\n3\n4");
    EXPECT_EQ(Paginate(), "[a@10,20 b@10,30 c@10,40 d@10,50 e@50,20 1@50,30 2@50,40 3@50,50][4@10,20]");
}

// The first section ends on page 1. An odd page therefore needs an empty page 2 in between, while
// the next even page is simply the next one. The same document is paginated for each case, so a
// run must leave nothing behind that affects another.
TEST_F(FlowDocument, BeginsSectionsWhereTheirBreaksWant) {
    const struct {
        const char* what;
        SectionPageBreakType type;
        const char* expected;
    } cases[] = {
        {"the next page", SectionPageBreakType::Default,  "[a@10,20][b@10,20]"  },
        {"an odd page",   SectionPageBreakType::NextOdd,  "[a@10,20][][b@10,20]"},
        {"the same page", SectionPageBreakType::None,     "[a@10,20 b@10,30]"   },
        {"an even page",  SectionPageBreakType::NextEven, "[a@10,20][b@10,20]"  },
    };
    Add("a");
    // Later calls of Add go to this new section.
    DocumentSection& second = m_document.AddSection();
    Add("b");
    for (const auto& c : cases) {
        second.m_page_break_type = c.type;
        EXPECT_EQ(Paginate(), c.expected) << c.what;
    }
}

// The second section asks for no break, but four lines have filled the page, so it continues on
// the next one.
TEST_F(FlowDocument, ContinuesBelowAFullPage) {
    Add("a\nb\nc\nd");
    m_document.AddSection().m_page_break_type = SectionPageBreakType::None;
    Add("e");
    EXPECT_EQ(Paginate(), "[a@10,20 b@10,30 c@10,40 d@10,50][e@10,20]");
}

// Each page gives up one of its four lines. Page 1 takes the header for the first page although it
// is odd as well, page 2 has just the footer, and page 3 the odd header. The log lists headers and
// footers ahead of the text, even the footer at 50.
TEST_F(FlowDocument, MakesRoomForHeadersAndFooters) {
    // Headers and footers are sections themselves. The cast holds because the section was empty
    // before, so its first child is the paragraph just added; use this once per section.
    const auto add = [&](DocumentSection& section, const char* text) {
        section.AddChild(
            section.Resources().Make<SimpleParagraph>(section.Resources(), m_document.DefaultParagraphStyle()));
        static_cast<SimpleParagraph*>(section.FirstChild())->AddTextRun(text);
    };
    DocumentSection& section = m_document.CurrentSection();
    add(section.GetOrCreateHeader(PageFirst), "first");
    add(section.GetOrCreateHeader(PageOdd), "odd");
    add(section.GetOrCreateFooter(PageEven), "even");
    Add("a\nb\nc\nd\ne\nf\ng");
    EXPECT_EQ(Paginate(),
              "[first@10,20 a@10,30 b@10,40 c@10,50][even@10,50 d@10,20 e@10,30 f@10,40][odd@10,20 g@10,30]");
}

// A top margin as high as the page leaves no room at all. Pagination has to throw here, as further
// pages would be just as full.
TEST_F(FlowDocument, StopsWhereNothingFits) {
    Add("a");
    m_description.DefaultSectionDescription().top_margin = 60;
    EXPECT_THROW(Paginate(), Common::Exception);
}

// Both bad texts are reported in one message, a line for each, instead of stopping at the first.
TEST_F(FlowDocument, RefusesWhatIsMalformed) {
    Add("caf\xE9");
    Add("\xFF");
    EXPECT_FAILS(Paginate(), "Bad text run! Not valid utf8.\nBad text run! Not valid utf8.");
}

// The width to share is 4000 units, or 100 points. For "shares", the gap of 12 points takes 480
// and the remaining 3520 are split 1 to 3. A single column that is too wide is cut to 4000, but a
// second one that no longer fits is left out: two of 2400 would need 4800.
TEST(DocumentSection, SharesItsWidthAmongColumns) {
    const struct {
        const char* what;
        std::vector<Column> columns;
        std::vector<int32_t> widths;
    } cases[] = {
        {"none",         {},                                                                    {4000}      },
        {"shares",       {{.percentage_width = 1, .space_after = 12}, {.percentage_width = 3}}, {880, 2640} },
        {"one too wide", {{.absolute_width = 200}},                                             {4000}      },
        {"a fixed one",  {{.absolute_width = 40}, {.percentage_width = 1}},                     {1600, 2400}},
        {"what fits",    {{.absolute_width = 60}, {.absolute_width = 60}},                      {2400}      },
    };
    for (const auto& c : cases) {
        std::vector<int32_t> widths;
        for (const ColumnWidth& column : BuildColumns(c.columns, 4000))
            widths.push_back(column.width);
        EXPECT_EQ(widths, c.widths) << c.what;
    }
}

}  // namespace
}  // namespace vnx::Layout
