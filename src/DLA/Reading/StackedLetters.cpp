#include <numbers>

#include "DLA/Reading/PageElements.h"
#include "PDF/Text/Characters.h"
#include "PDF/Text/LetterSquare.h"

namespace vnx::DLA {
namespace {

constexpr double e_down = -std::numbers::pi / 2;

CommonRect GetSquare(const TextNode& letter) {
    return PDF::GetLetterSquare(letter.m_bbox, letter.m_origin.y, letter.m_style.m_font_size);
}

bool IsIdeograph(const TextNode& node) {
    return node.m_text.GetLength() == 1 && PDF::IsIdeographic(node.m_text.View()[0]);
}

bool MayBeStacked(const TextNode& node) {
    const double size = node.m_style.m_font_size;
    return node.m_angle == 0 && size > 0 &&
           (IsIdeograph(node) || PDF::FitsLetterSquare(node.m_text.GetLength(), node.m_bbox, size));
}

void TurnDown(TextNode& letter) {
    const CommonRect square = GetSquare(letter);
    const auto& [x1, y1, x2, y2] = square;
    letter.SetQuad(PDF::QuadPoint({x1, y2}, {x1, y1}, {x2, y1}, {x2, y2}));  // from where it reads
    letter.m_angle = e_down;
    letter.m_style.m_text_height = square.Width();
    letter.m_origin = {(square.x1 + square.x2) / 2, square.y2};
}

}  // namespace

void TurnStackedLetters(std::vector<TextNode>& text_nodes) {
    bool is_vertical = false;  // what stands before
    for (size_t first = 0, end; first < text_nodes.size(); first = end) {
        end = first + 1;
        if (!MayBeStacked(text_nodes[first])) {
            is_vertical &= text_nodes[first].m_angle == e_down;  // Latin words lie on their side
            continue;
        }
        size_t ideograph_count = IsIdeograph(text_nodes[first]);
        for (; end < text_nodes.size() && MayBeStacked(text_nodes[end]) &&
               PDF::StandsBelow(GetSquare(text_nodes[end]), GetSquare(text_nodes[end - 1]));
             ++end)
            ideograph_count += IsIdeograph(text_nodes[end]);
        is_vertical = ideograph_count >= (is_vertical ? 1 : PDF::e_least_stacked_letters);
        for (size_t i = first; is_vertical && i < end; ++i)
            TurnDown(text_nodes[i]);
    }
}

}  // namespace vnx::DLA
