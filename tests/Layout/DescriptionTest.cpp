/*
 * Has layout elements describe themselves to a writer that turns the calls into one line of text,
 * then compares that text or parts of it. The writer forms a tree: values go into a stream of the
 * node, children into a list, and the text is put together at the end by walking down the tree.
 * Long descriptions are checked by their beginning and by fragments, so other properties can
 * change without breaking these tests.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "Layout/ResourceProvider.h"
#include "Layout/Table/SimpleTable.h"
#include "Layout/Text/SimpleParagraph.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {
namespace {

/// "key=value key{key=value}"
class TextWriter final : public iDescriptionWriter {
public:
    explicit TextWriter(std::string name = "") : m_name(std::move(name)) {}

    void WriteInt(std::string_view key, int32_t value) override { Write(key, value); }
    void WriteUnsigned(std::string_view key, uint32_t value) override { Write(key, value); }
    void WriteBool(std::string_view key, bool value) override { Write(key, value ? "yes" : "no"); }
    void WriteText(std::string_view key, std::string_view text) override { Write(key, text); }
    void WriteDouble(std::string_view key, double value) override { Write(key, value); }
    // The node keeps a share of the child, so the child's text can still be read after the
    // describing code has let go of its pointer.
    std::shared_ptr<iDescriptionWriter> AddChild(std::string_view name) override {
        m_children.push_back(std::make_shared<TextWriter>(std::string(name)));
        return m_children.back();
    }
    // Entries of a list have no name of their own in the text, which is why lists show up with a
    // double brace, as in "TabStops{{Type=Tab ".
    std::shared_ptr<iDescriptionWriter> AddList(std::string_view key) override { return AddChild(key); }

    // Values come first and children behind them, whatever the order of the calls, so an expected
    // string must list them that way.
    std::string GetText() const {
        std::string text = m_values.str();
        for (const auto& child : m_children)
            text += child->m_name + '{' + child->GetText() + '}';
        return text;
    }

private:
    // A blank follows each value, even the last one, hence the blank before a closing brace.
    void Write(std::string_view key, const auto& value) { m_values << key << '=' << value << ' '; }

    const std::string m_name;
    std::ostringstream m_values;
    std::vector<std::shared_ptr<TextWriter>> m_children;
};

std::string Describe(const auto& element) {
    TextWriter writer;
    element.Describe(writer);
    return writer.GetText();
}

TEST(Description, NamesWhatATextIsMadeOf) {
    ResourceProvider document;
    SimpleParagraphStyle style;
    // The topmost byte is the alpha value: 0x80 gives Alpha=128 and 0xFF gives Red=255.
    style.SetFontFace("Courier").SetColor(0x80FF0000);
    SimpleParagraph paragraph(document, style);
    EXPECT_EQ(Describe(paragraph.AddTextRun("Hello")),
              "Type=TextRun Type=iTextStyle PointSize=12 FontFace=Courier Bold=no Italic=no Underline=no "
              "StrikeThrough=no Content=Hello Color{Red=255 Green=0 Blue=0 Alpha=128 }");
    paragraph.GetStyle().AddTabStop({.position = 80});
    const std::string text = Describe(paragraph);
    // Position 0 means that the description begins with this text, while the checks below accept
    // it anywhere.
    EXPECT_EQ(text.find("Type=Paragraph Style{Type=iParagraphStyle StartIndent=0 "), 0u);
    EXPECT_NE(text.find("TabStops{{Type=Tab FillString= AlignmentString=. Position=80 Alignment=1 }}"), text.npos);
    EXPECT_NE(text.find("Children{{Type=TextRun "), text.npos);
}

TEST(Description, NamesWhatATableIsMadeOf) {
    ResourceProvider document;
    SimpleTable table(document, {});
    // One cell in one row is enough to make the table report one column, though the number of
    // columns was not set.
    table.AddRow().AddCell().SetWidth(20);
    const std::string text = Describe(table);
    EXPECT_EQ(text.find("Type=iTable SpaceBefore=0 SpaceAfter=0 CellSpacing=0 LeftIndent=0 NumColumns=1 NumRows=1 "
                        "HorizontalAlignment=AlignmentBegin DefaultCellStyle{Type=iParagraphStyle "),
              0u);
    EXPECT_NE(text.find("Children{{Type=iTableRow NumColumns=1 Border.left{}Border.up{}Border.right{}Border.down{}"
                        "Children{{Type=iVMergedTableCell Type=iTableCell Type=iBox Width=20 Height=0 "),
              text.npos);
}

}  // namespace
}  // namespace vnx::Layout
