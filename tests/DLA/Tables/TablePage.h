#pragma once

#include <string>

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Tables/Table.h"

namespace vnx::DLA {

/// A page made of words and rules. Characters are 5 wide and 10 high.
class TablePage {
public:
    /// A line of text; its number in the content is one more than that of the last.
    TextSegment* AddLine(double x, double y, std::u16string_view text, double font_size = 10) {
        TextSegment line;
        for (size_t start = 0; start < text.size();) {
            const size_t end = std::min(text.find(u' ', start), text.size());
            if (end == start) {
                ++start;
                continue;
            }
            const double left = x + 5.0 * static_cast<double>(start), right = x + 5.0 * static_cast<double>(end);
            TextNode word(static_cast<uint32_t>(m_words.size()), PDF::QuadPoint({left, y, right, y + font_size}), {},
                          {.m_font_size = font_size, .m_font_weight = 400, .m_text_height = font_size});
            word.m_text = UString(std::u16string(text.substr(start, end - start)));
            TextSegment next(*m_words.Add(std::move(word)));
            if (line.m_children.empty())
                line = std::move(next);
            else
                line.Merge(next, false);
            start = end + 1;
        }
        line.UpdateProperties();
        line.m_id = static_cast<uint32_t>(m_lines.size());
        return m_lines.Add(std::move(line));
    }
    /// Rows from above, 15 apart, with a text for each column.
    std::vector<TextSegment*> AddRows(double top, const std::vector<double>& columns,
                                      const std::vector<std::vector<const char16_t*>>& rows) {
        std::vector<TextSegment*> lines;
        for (const auto& row : rows) {
            for (size_t i = 0; i < row.size(); ++i)
                if (*row[i])
                    lines.push_back(AddLine(columns[i], top, row[i]));
            top -= 15;
        }
        return lines;
    }
    PathSegment* AddRule(double x1, double y1, double x2, double y2) {
        const uint32_t kind = x1 == x2 ? Region::e_vertical : Region::e_horizontal;
        return m_rules.Add(PathSegment(Region::e_last_id, kind, {x1, y1, x2, y2}));
    }
    /// Rules along all these places, each from end to end.
    PathGroup MakeGrid(const std::vector<double>& columns, const std::vector<double>& rows) {
        PathGroup grid;
        for (const double x : columns)
            grid.m_children.push_back(AddRule(x, rows.front(), x, rows.back()));
        for (const double y : rows)
            grid.m_children.push_back(AddRule(columns.front(), y, columns.back(), y));
        grid.UpdateBBox();
        return grid;
    }
    Grouping<TextSegment>& GetLines() { return m_lines; }

private:
    Grouping<TextNode> m_words;
    Grouping<TextSegment> m_lines;
    Grouping<PathSegment> m_rules;
};

inline TextLineGroup MakeGroup(std::vector<TextSegment*> lines, uint32_t label = Region::e_unlabelled) {
    TextLineGroup group;
    group.m_id = Region::e_last_id;
    group.m_label = label;
    group.m_children = std::move(lines);
    group.UpdateProperties();
    return group;
}

/// From above: "a|b/c|d". The lines of a cell have a "+" between them.
inline std::string ToText(const Table& table) {
    std::string text;
    for (size_t row = table.GetRowCount(); row-- > 0;) {
        for (const Table::Cell& cell : table.m_cells[row]) {
            for (const TextSegment* line : cell)
                text += (line == cell.front() ? "" : "+") + line->m_text.ConvertToUtf8();
            text += '|';
        }
        text.back() = '/';
    }
    if (!text.empty())
        text.pop_back();
    return text;
}

/// The texts of all groups from above, those of tables after a "#".
inline std::string ToText(const Grouping<TextLineGroup>& groups) {
    std::vector<TextLineGroup> sorted;
    for (const TextLineGroup& group : groups)
        sorted.push_back(group);
    std::ranges::stable_sort(sorted, ReadingOrderLess{2});
    std::string text;
    for (TextLineGroup& group : sorted) {
        std::ranges::stable_sort(group.m_children, ReadingOrderLess{2});
        text += group.m_label == Region::e_table ? "#" : "";
        for (const TextSegment* line : group.m_children)
            text += line->m_text.ConvertToUtf8() + ",";
        text.back() = '/';
    }
    if (!text.empty())
        text.pop_back();
    return text;
}

}  // namespace vnx::DLA
