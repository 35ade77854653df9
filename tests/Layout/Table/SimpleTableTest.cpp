/*
 * Builds tables row by row and checks how cells are assigned to the grid, where their contents
 * land and how rows are carried over to further regions. GetGrid shows which cell covers which
 * column, and Place, from the fixture beneath, shows the texts. Column widths are mostly set in
 * characters, so that results can be read as columns of text. The last test puts a table into a
 * document between paragraphs.
 */
#include "Layout/PlacementTest.h"
#include "Layout/SimpleFlowDocument.h"
#include "Layout/Table/SimpleTable.h"
#include "Support/Expect.h"

namespace vnx::Layout {
namespace {

struct SimpleTableTest : PlacementTest {
    /// In each row, "a" to "z" say which cell covers a column, in the order of their making.
    std::string GetGrid() const {
        std::map<const SimpleTableCell*, char> names;
        std::string grid;
        for (size_t row = 0; row < m_table.NumRows(); ++row) {
            grid += row ? "/" : "";
            for (size_t column = 0; column < m_table.NumColumns(); ++column) {
                const SimpleTableCell* cell = m_table.GetCell(column, row);
                // A cell met again keeps its letter, because try_emplace doesn't replace an entry.
                // So a cell spanning two columns reads "cc", and a dot marks a column without a
                // cell.
                grid += cell ? names.try_emplace(cell, static_cast<char>('a' + names.size())).first->second : '.';
            }
        }
        return grid;
    }
    SimpleTableCell& Fill(SimpleTableCell& cell, std::string text) {
        cell.AddChild(MakeParagraph(std::move(text)));
        return cell;
    }
    void SetColumns(std::initializer_list<int> characters) {
        m_table.SetNumColumns(characters.size());
        size_t column = 0;
        // Column widths are given in points, so the units have to be converted.
        for (const int width : characters)
            m_table.SetColumnWidth(column++, ToPoints(width * e_char_width));
    }

    SimpleTable m_table{m_document, m_style};
};

// Cells take the next free column of their row and step over columns held by cells from above.
TEST_F(SimpleTableTest, FindsRoomForSpans) {
    SimpleTableRow& first = m_table.AddRow();
    first.AddCell();
    // This cell has no end yet and grows with each row until a row finalizes it.
    SimpleTableCell& growing = first.BeginVMergedCell(1);
    first.AddHMergedCell(2);
    EXPECT_EQ(GetGrid(), "abcc");

    SimpleTableRow& second = m_table.AddRow();
    // Column 0 is free but column 1 belongs to the growing cell, so two columns don't fit here.
    // The refusal leaves the row as it was, and a single cell can still be added.
    EXPECT_FAILS(second.AddHMergedCell(2), "horizontal span interferes with existing vertical table span");
    second.AddCell();
    second.AddVMergedCell(2, 2);
    // Counts columns rather than cells made in this row: one single cell, the growing one and two
    // for the wide one.
    EXPECT_EQ(second.NumCells(), 4u);
    SimpleTableRow& third = m_table.AddRow();
    EXPECT_EQ(third.FinalizeVMergedCell(1), &growing);
    // There is nothing left to end the second time.
    EXPECT_EQ(third.FinalizeVMergedCell(1), nullptr);
    // The added row has no cells, and the growing cell, already ended, doesn't reach into it.
    m_table.SetNumRows(4);
    EXPECT_EQ(GetGrid(), "abcc/dbee/.bee/....");
    EXPECT_EQ(growing.RowSpan(), 3u);

    for (size_t row = 0; row < 4; ++row)
        m_table.SetRowHeight(row, 10 + row);
    // The sum of the three rows it spans, 10 + 11 + 12. The fourth row, 13, doesn't count.
    EXPECT_EQ(growing.GetHeight(), 33);
    EXPECT_FAILS(m_table.ColumnWidth(4), "Cannot get column width. Outside of range");
    EXPECT_FAILS(first.AddVMergedCell(0, 1), "x and y spans must be at least 1");
}

TEST_F(SimpleTableTest, PlacesRowsBelowEachOther) {
    SetColumns({4, 3, 3});
    SimpleTableRow& first = m_table.AddRow();
    Fill(first.AddCell(), "a\nb");
    Fill(first.AddHMergedCell(2), "c d ef");
    SimpleTableRow& second = m_table.AddRow();
    Fill(second.AddCell(), "g");
    second.AddCell();
    Fill(second.AddCell(), "h");
    EXPECT_EQ(Place(m_table), "0,0 a|0,1 b|4,0 c d ef|0,2 g|7,2 h");
    EXPECT_EQ(m_shape.extent[eRightDir], 10 * e_char_width);
    EXPECT_EQ(m_shape.extent[eDownDir], 3 * e_line_height);
}

TEST_F(SimpleTableTest, AlignsCellsAndItself) {
    SetColumns({2, 2});
    m_table.SetHorizontalAlignment(AlignmentEnd);
    SimpleTableRow& row = m_table.AddRow();
    Fill(row.AddCell(), "a\nb\nc");
    Fill(row.AddCell(), "d").GetSettings().justification[1] = AlignmentMiddle;
    EXPECT_EQ(Place(m_table), "6,0 a|6,1 b|6,2 c|8,1 d");
    m_table.SetHorizontalAlignment(AlignmentMiddle);
    row.GetCell(1)->GetSettings().justification[1] = AlignmentEnd;
    EXPECT_EQ(Place(m_table), "3,0 a|3,1 b|3,2 c|5,2 d");
}

// After the first row one line is left, so the second row is split: "a" and "b" stay, "c" and "d"
// continue. The third row needs 25 points for its first cell, but only 20 remain below "d", so the
// whole row moves on, with "e" in it.
TEST_F(SimpleTableTest, ContinuesInTheNextRegion) {
    SetColumns({5, 5});
    SimpleTableRow& first = m_table.AddRow();
    Fill(first.AddCell(), "1\n2\n3");
    first.AddCell();
    SimpleTableRow& second = m_table.AddRow();
    Fill(second.AddCell(), "a");
    Fill(second.AddCell(), "b\nc\nd");
    SimpleTableRow& third = m_table.AddRow();
    third.AddCell().SetHeight(25);
    Fill(third.AddCell(), "e");
    EXPECT_EQ(Place(m_table), "0,0 1|0,1 2|0,2 3|0,3 a|5,3 b/5,0 c|5,1 d/5,0 e");
}

// The merged cell is never finalized and so covers all three rows. Its content is written with the
// last row, ahead of "c", once the heights of the rows are known. Its three lines fit the three
// rows exactly, so no row has to grow.
TEST_F(SimpleTableTest, StretchesMergedCells) {
    SetColumns({5, 5});
    SimpleTableRow& first = m_table.AddRow();
    Fill(first.BeginVMergedCell(1), "1\n2\n3");
    Fill(first.AddCell(), "a");
    Fill(m_table.AddRow().AddCell(), "b");
    Fill(m_table.AddRow().AddCell(), "c");
    EXPECT_EQ(Place(m_table), "5,0 a|5,1 b|0,0 1|0,1 2|0,2 3|5,2 c");
}

// Without spacing, two cells side by side have three outer edges each, which makes six rules. With
// spacing, the border goes once around the whole table in four, and a point is added above and
// below the row: 400 + 2 * 40.
TEST_F(SimpleTableTest, DrawsItsBorderAtTheEdgesOfCells) {
    SetColumns({5, 5});
    for (const Direction side : {eLeftDir, eUpDir, eRightDir, eDownDir})
        m_table.GetBorder()[side].width = 10;
    m_table.AddRow().SetNumCells(2);
    m_table.SetRowHeight(0, 10);
    Place(m_table);
    EXPECT_EQ(m_num_rules, 3 + 3);
    m_table.SetCellSpacing(1);
    Place(m_table);
    EXPECT_EQ(m_num_rules, 4);
    EXPECT_EQ(m_shape.extent[eDownDir], 400 + 2 * 40);
}

TEST_F(SimpleTableTest, StandsBetweenParagraphs) {
    SimpleFlowDocument document;
    // Set before any paragraph or table is made from it.
    document.DefaultParagraphStyle() = m_style;
    document.AddParagraph().AddTextRun("one\ntwo");
    SimpleTable& table = document.AddTable();
    for (const char* text : {"a", "b", "c", "d", "e", "f", "g"}) {
        auto& paragraph = document.Resources().Make<SimpleParagraph>(document.Resources(), table.GetDefaultCellStyle());
        paragraph.AddTextRun(text);
        SimpleTableCell& cell = table.AddRow().AddCell();
        cell.SetWidth(50);
        cell.AddChild(paragraph);
    }
    document.AddParagraph().AddTextRun("three");
    PageText pages;
    // 60.25 points are 2410 units, ten characters, and 40 points are four lines. The table begins
    // in the middle of the first page, runs over the second and leaves room for "three" below its
    // last row.
    document.Paginate(SimpleSectionDescription{.page_width = 60.25, .page_height = 40}, pages);
    EXPECT_EQ(pages.m_shown, "0,0 one|0,1 two|0,2 a|0,3 b/0,0 c|0,1 d|0,2 e|0,3 f/0,0 g|0,1 three");
}

}  // namespace
}  // namespace vnx::Layout
