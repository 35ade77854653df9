#include <gtest/gtest.h>

#include <numbers>
#include <regex>

#include "DLA/Output/ParagraphBreaks.h"
#include "DLA/Tables/TablePage.h"
#include "Markup/ResourceTracker.h"
#include "Markup/XmlWriter.h"

namespace vnx::DLA {
namespace {

std::string GetHTML(const Table& table, double rotation = 0, bool is_rtl = false) {
    pdf2html::XmlWriter out;
    pdf2html::ResourceTracker resources;
    table.GetHTML(out, resources, rotation, is_rtl);
    EXPECT_EQ(out.GetOpenCount(), 0u);
    return out.GetText();
}

/// Without the boxes, and without what the texts are wrapped in.
std::string GetCells(const Table& table) {
    return std::regex_replace(GetHTML(table), std::regex(" bbox=\"[^\"]*\"|</?span[^>]*>|&#32;|^<table[^>]*>"), "");
}

TEST(TableMarkup, TellsSpansAndHeaders) {
    TablePage page;
    Table table(MakeGroup(page.AddRows(
        100,
        {
            0, 100, 150, 200
    },
        {{u"", u"Sales of all years", u"", u""}, {u"a", u"11", u"12", u"13"}, {u"b & c", u"21", u"", u"23"}})));
    ASSERT_TRUE(table.BuildSimpleGrid());
    table.m_header_cells[2].assign(4, true);
    EXPECT_EQ(
        GetCells(table),
        "<tr><th></th><th rowspan=\"1\" colspan=\"2\">Sales of all years</th><th></th></tr>"
        "<tr><td rowspan=\"1\">a</td><td rowspan=\"1\">11</td><td rowspan=\"1\">12</td><td rowspan=\"1\">13</td></tr>"
        "<tr><td rowspan=\"1\">b &amp; c</td><td rowspan=\"1\">21</td><td></td><td rowspan=\"1\">23</td></tr></table>");
    EXPECT_EQ(table.GetHeaderMembers().size(), 1u);
}

TEST(TableMarkup, CellsPushNoOthersAside) {
    TablePage page;
    const std::vector<TextSegment*> lines = {page.AddLine(0, 100, u"Year"),    page.AddLine(100, 100, u"Number"),
                                             page.AddLine(200, 100, u"Total"), page.AddLine(0, 85, u"1999"),
                                             page.AddLine(200, 85, u"12"),     page.AddLine(0, 70, u"2000"),
                                             page.AddLine(100, 70, u"3"),      page.AddLine(200, 70, u"13")};
    Table table(MakeGroup(lines));
    ASSERT_TRUE(table.BuildSimpleGrid());
    table.m_last_column[lines[1]->m_id] = 2;
    table.m_first_row[lines[1]->m_id] = 0;
    EXPECT_EQ(GetCells(table),
              "<tr><td rowspan=\"1\">Year</td><td rowspan=\"2\">Number</td><td rowspan=\"1\">Total</td></tr>"
              "<tr><td rowspan=\"1\">1999</td><td rowspan=\"1\">12</td></tr>"
              "<tr><td rowspan=\"1\">2000</td><td rowspan=\"1\">3</td><td rowspan=\"1\">13</td></tr></table>");
}

TEST(TableMarkup, EndsTheLinesOfACellWhereThePageDoes) {
    TablePage page;
    const std::vector<TextSegment*> lines = {page.AddLine(0, 100, u"two items"),
                                             page.AddLine(100, 100, u"apples"),
                                             page.AddLine(100, 85, u"pears"),
                                             page.AddLine(0, 70, u"one that wraps"),
                                             page.AddLine(100, 70, u"it is a long sen-"),
                                             page.AddLine(100, 55, u"tence")};
    const auto table = std::make_shared<Table>(MakeGroup(lines));
    table->m_row_separators.emplace_back(0, 82, 300, 82);
    table->m_column_separators.emplace_back(90, 0, 90, 120);
    table->AssignCells(table->m_row_separators, table->m_column_separators, true);
    std::vector<std::shared_ptr<Region>> regions = {table};
    SeparateParagraphs(regions, {});
    EXPECT_EQ(GetCells(*table),
              "<tr><td rowspan=\"1\">two items</td><td rowspan=\"1\">apples<br dir=\"ltr\"/>pears</td></tr>"
              "<tr><td rowspan=\"1\">one that wraps</td><td rowspan=\"1\">it is a long sentence</td></tr></table>");
}

TEST(TableMarkup, TellsPlaceAndDirection) {
    TablePage page;
    Table table(MakeGroup(page.AddRows(100,
                                       {
                                           0, 100
    },
                                       {{u"one", u"two"}, {u"three", u"four"}})));
    ASSERT_TRUE(table.BuildSimpleGrid());
    EXPECT_TRUE(GetHTML(table).starts_with(
        "<table style=\"font-size:10pt;color:#000000\" bbox=\"0,85,120,110\" border=\"1\"><tr>"));
    // On the page itself the text runs upwards. Columns stay where they are though the page is read from the right.
    const std::string turned = GetHTML(table, std::numbers::pi / 2, true);
    EXPECT_TRUE(turned.starts_with("<table style=\"direction:ltr;font-size:10pt;color:#000000\" bbox=\"-110,"))
        << turned;
    EXPECT_NE(turned.find("<td style=\"direction:rtl\" rowspan=\"1\""), std::string::npos) << turned;
}

}  // namespace
}  // namespace vnx::DLA
