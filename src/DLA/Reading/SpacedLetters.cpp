#include <span>

#include "DLA/Reading/PageElements.h"
#include "PDF/Text/Characters.h"
#include "PDF/Text/LetterSpacing.h"

namespace vnx::DLA {
namespace {

bool IsSingle(const TextNode& node) {
    return node.m_angle == 0 && node.m_style.m_font_size > 0 && node.m_text.GetLength() == 1 &&
           !node.HasRightToLeft() && !PDF::IsIdeographic(node.m_text.View()[0]);
}

double GetGap(const TextNode& before, const TextNode& node) {
    return (node.m_bbox.x1 - before.m_bbox.x2) / node.m_style.m_font_size;
}

/// The letters of a line, as far as no wider gap parts them.
bool IsInLine(const TextNode& before, const TextNode& node) {
    const double gap = GetGap(before, node);
    return IsSingle(node) && node.m_style.m_font == before.m_style.m_font &&
           node.m_style.m_font_size == before.m_style.m_font_size && node.m_fill_color == before.m_fill_color &&
           node.GetBaselineDistance(before) < 0.02 * node.m_style.m_font_size && gap > 0 && gap < 2;
}

void Append(const TextNode& letter, TextNode& word) {
    word.m_text += letter.m_text;
    word.SetBBox(UniteBoxes(word.m_bbox, letter.m_bbox));
    word.m_glyph_height = std::max(word.m_glyph_height, letter.m_glyph_height);
    word.m_ink_bottom = std::min(word.m_ink_bottom, letter.m_ink_bottom);
    word.m_ink_top = std::max(word.m_ink_top, letter.m_ink_top);
    word.m_overhang_behind = letter.m_overhang_behind;
}

}  // namespace

void JoinSpacedLetters(std::vector<TextNode>& text_nodes) {
    size_t count = 0;
    const auto keep = [&](size_t i) {
        if (count != i)
            text_nodes[count] = std::move(text_nodes[i]);
        text_nodes[count].m_id = static_cast<uint32_t>(count);
        ++count;
    };
    for (size_t first = 0, end; first < text_nodes.size(); first = end) {
        end = first + 1;
        if (IsSingle(text_nodes[first]))
            while (end < text_nodes.size() && IsInLine(text_nodes[end - 1], text_nodes[end]))
                ++end;
        const std::span<const TextNode> others(text_nodes.begin() + first + 1, text_nodes.begin() + end);
        PDF::LetterSpacing spacing(std::ranges::any_of(others, &TextNode::FollowsBlank));
        std::vector<bool> goes_on(end - first);
        for (size_t i = first + 1; i < end; ++i)
            goes_on[i - first] = !text_nodes[i].FollowsBlank() && spacing.Add(GetGap(text_nodes[i - 1], text_nodes[i]));
        const bool is_spaced = spacing.Get() > 0;
        for (size_t i = first; i < end; ++i) {
            if (is_spaced && goes_on[i - first])
                Append(text_nodes[i], text_nodes[count - 1]);
            else
                keep(i);
        }
    }
    text_nodes.resize(count);
}

}  // namespace vnx::DLA
