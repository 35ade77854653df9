#include <algorithm>
#include <numbers>

#include "DLA/Reading/PageElements.h"
#include "PDF/Text/Characters.h"
#include "PDF/Text/LetterColumn.h"

namespace vnx::DLA {
namespace {

constexpr double e_down = -std::numbers::pi / 2;

PDF::UprightText Describe(const TextNode& node) {
    const size_t letter_count = node.m_text.GetLength();
    return {node.m_bbox, node.m_origin.y, node.m_style.m_font_size, letter_count,
            letter_count == 1 && PDF::IsIdeographic(node.m_text.View()[0])};
}

bool IsUpright(const TextNode& node) { return node.m_angle == 0 && node.m_style.m_font_size > 0; }

void TurnDown(TextNode& letter) {
    const CommonRect square = Describe(letter).GetSquare();
    const auto& [x1, y1, x2, y2] = square;
    letter.SetQuad(PDF::QuadPoint({x1, y2}, {x1, y1}, {x2, y1}, {x2, y2}));  // from where it reads
    letter.m_angle = e_down;
    letter.m_style.m_text_height = square.Width();
    letter.m_origin = {(square.x1 + square.x2) / 2, square.y2};
}

}  // namespace

void TurnStackedLetters(std::vector<TextNode>& text_nodes) {
    PDF::LetterColumn column;
    for (size_t first = 0, end; first < text_nodes.size(); first = end) {
        end = first;
        while (end < text_nodes.size() && IsUpright(text_nodes[end]) && column.Add(Describe(text_nodes[end])))
            ++end;
        if (end == first) {
            column.Skip(text_nodes[end++].m_angle == e_down);
            continue;
        }
        if (column.End())
            std::for_each(text_nodes.begin() + first, text_nodes.begin() + end, TurnDown);
    }
}

}  // namespace vnx::DLA
