#include "Layout/Text/MutableParagraph.h"

#include <algorithm>
#include <cstdlib>

#include "Layout/Text/SimpleParagraph.h"

namespace vnx::Layout {
namespace {

/// Takes the indents off the region. It still begins at its origin: the indent at the start becomes the paragraph's
/// margin.
void ApplyIndents(const SimpleParagraphStyle& style, PaginationCtx& ctx) {
    const Direction end = ctx.m_flow;
    const Direction start = Opposite(end);
    DirExtents& region = ctx.m_available;
    const int32_t start_indent = Collapse(region.margin[start], FromPoints(style.GetStartIndent()));
    const int32_t end_indent = FromPoints(style.GetEndIndent());
    region.extent[end] -= start_indent + end_indent;
    region.margin[start] = std::max(region.margin[start] - std::abs(start_indent), 0);
    region.margin[end] = std::max(region.margin[end] - std::abs(end_indent), 0);
}

/// An empty paragraph is as high as a line of its font.
iContentElement* GetContent(const SimpleParagraph& paragraph, const PaginationCtx& ctx) {
    iContentElement* first = paragraph.FirstChild();
    return first ? first : &ctx.Make<SimpleTextRun>("", paragraph.GetStyle(), paragraph.GetStyle());
}

}  // namespace

MutableParagraph::MutableParagraph(const SimpleParagraph& paragraph, const PaginationCtx& ctx)
    : m_style(paragraph.GetStyle()), m_builder(m_style, GetContent(paragraph, ctx)) {}

void MutableParagraph::PlaceContent(const PaginationCtx& ctx, ResultBox& result) {
    PaginationCtx lines = ctx;
    lines.m_flow = m_style.GetFlowDirection();
    lines.m_stack = m_style.GetStackingDirection();
    ApplyIndents(m_style, lines);
    const int32_t width = lines.m_available.Size(lines.m_flow);
    m_placed_length = 0;
    m_num_lines = 0;

    LineBuilder::Outcome outcome = m_builder.MakeNextLine(lines);
    while (outcome == LineBuilder::e_line && AddLine(lines, result))
        outcome = m_builder.MakeNextLine(lines);
    if (outcome == LineBuilder::e_last_line)
        AddLine(lines, result);

    result.m_next = Next();
    if (!m_builder.IsFinished()) {
        result.m_overstack_next = this;
        result.m_flags |= ResultBox::e_continues;
        if (m_num_lines == 0 && outcome != LineBuilder::e_page_break)
            result.m_flags |= ResultBox::e_no_progress;
    }
    result.Block().Move(Along(lines.m_stack, -m_placed_length));
    if (m_num_lines > 0)
        DrawBorders(lines, width, result);
    TakeMargins(ctx, lines.m_flow, result.Shape());
}

/// Returns false for a line that is too high for what is left of the region. At the top of a column every line fits.
bool MutableParagraph::AddLine(PaginationCtx& lines, ResultBox& result) {
    const Direction flow = lines.m_flow;
    const Direction stack = lines.m_stack;
    const DirExtents& region = lines.m_available;
    ResultBox& line = m_builder.GetLine();
    DirExtents& shape = line.Shape();

    const bool is_first = m_num_lines == 0;
    if (is_first)
        shape.margin[Opposite(stack)] = FromPoints(m_style.GetSpaceBefore());
    const int32_t lead = region.LeadingOffset(stack, shape);
    const bool is_at_top = is_first && lines.m_origin[stack] == lines.Core().m_column_origin[stack];
    if (region.extent[stack] - region.margin[stack] < lead + shape.extent[stack] && !is_at_top)
        return false;

    int32_t shift = 0;
    if (m_style.GetJustificationMode() == TextJustifyRight)
        shift = region.TrailingOffset(flow, shape);
    else if (m_style.GetJustificationMode() == TextJustifyCenter)
        shift = region.CentreOffset(flow, shape);
    shape.extent[Opposite(flow)] += shift;

    // The paragraph begins at the base line of its first line.
    line.SetPreMove(flow, shift);
    line.SetPreMove(stack, is_first ? 0 : lead);
    line.Block().SetPostMove(flow, -shift);
    line.Block().SetPostMove(stack, shape.extent[stack]);
    m_placed_length += shape.extent[stack] + (is_first ? 0 : lead);
    if (is_first)
        result.Shape() = shape;
    else
        result.Shape().Stack(stack, shape);
    ++m_num_lines;
    lines.Advance(stack, shape, lead);

    line.FinalizeContent();
    result.AddChildContent(line);
    line.DiscardContent();
    return true;
}

void MutableParagraph::DrawBorders(const PaginationCtx& lines, int32_t width, ResultBox& result) const {
    DirExtents box = result.Shape();
    box.extent[Opposite(lines.m_flow)] = 0;
    box.extent[lines.m_flow] = width;
    m_style.GetBorders().Draw(box.extent, result.Block());
}

/// Neighbours see the paragraph's width as a margin, like its indent.
void MutableParagraph::TakeMargins(const PaginationCtx& ctx, Direction flow, DirExtents& shape) const {
    if (m_num_lines > 0 && m_builder.IsFinished()) {
        const int32_t free_space = std::max(ctx.m_available.FreeSpaceAlong(ctx.m_stack, shape), 0);
        shape.margin[ctx.m_stack] += std::min(FromPoints(m_style.GetSpaceAfter()), free_space);
    }
    shape.margin[Opposite(flow)] = FromPoints(m_style.GetStartIndent());
    shape.margin[flow] += shape.extent[flow];
    shape.extent[flow] = shape.extent[Opposite(flow)] = 0;
}

}  // namespace vnx::Layout
