#pragma once

#include "Layout/Text/LineBuilder.h"

namespace vnx::Layout {

class SimpleParagraph;

/// A paragraph on its way onto pages. It keeps its place from one region to the next.
class MutableParagraph final : public iMutableElement {
public:
    MutableParagraph(const SimpleParagraph& paragraph, const PaginationCtx& ctx);

    void PlaceContent(const PaginationCtx& ctx, ResultBox& result) override;

private:
    bool AddLine(PaginationCtx& lines, ResultBox& result);
    void DrawBorders(const PaginationCtx& lines, int32_t width, ResultBox& result) const;
    void TakeMargins(const PaginationCtx& ctx, Direction flow, DirExtents& shape) const;

    const SimpleParagraphStyle& m_style;
    LineBuilder m_builder;
    int32_t m_placed_length = 0;  // in this region, as the next
    int m_num_lines = 0;
};

}  // namespace vnx::Layout
