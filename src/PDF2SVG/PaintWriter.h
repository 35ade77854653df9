#pragma once

#include <functional>
#include <string>

#include "PDF/Content/ContentWalker.h"
#include "PDF2SVG/PageBody.h"
#include "PDF2SVG/ShadingMarkup.h"
#include "PDF2SVG/SvgOptions.h"

namespace vnx::pdf2svg {

/// Turns colours, patterns and shadings into what SVG paints with. The patterns of a page are written into its body
/// right before their first use.
class PaintWriter {
public:
    PaintWriter(PageBody& body, const PDF::SVGOutputOptions& options) : m_body(body), m_options(options) {}

    /// The style that fills and strokes a path or text. `from_user` leads from the element's own coordinates to where
    /// its CTM leads.
    std::string MakeStyle(PDF::ContentWalker& walker, const PDF::Element& element, const Common::Matrix2D& from_user);
    /// "#RRGGBB", "url(#pat1)", or "none" for what can't be shown.
    std::string GetPaint(PDF::ContentWalker& walker, const PDF::Element& element, PDF::GState::Side side,
                         const Common::Matrix2D& from_user);

    /// All that can be seen of the shading where it stands.
    void WriteShading(PDF::ContentWalker& walker, const PDF::Element& element);

    /// Calls `write`, which writes the content of a pattern's cell: it may show text in the midst of other text.
    std::function<void(const std::function<void()>& write)> around_cell;

private:
    std::string DefineTiling(PDF::ContentWalker& walker, const PDF::GState& state, PDF::GState::Side side,
                             const Common::Matrix2D& to_frame, const Common::Matrix2D& from_user);
    void WriteCell(PDF::ContentWalker& walker, const PDF::GState& state, PDF::GState::Side side,
                   const Common::Matrix2D& to_frame);
    std::string DefineShading(const PDF::Shading& shading, const CommonRect& area, const Common::Matrix2D& to_frame,
                              const Common::Matrix2D& from_user);
    /// An `image` element of what a shading shows in `area`, one unit wide and high.
    std::string DrawArea(const PDF::Shading& shading, ShadingUse use, const Common::Matrix2D& to_frame,
                         const CommonRect& area) const;

    PageBody& m_body;
    const PDF::SVGOutputOptions& m_options;
};

}  // namespace vnx::pdf2svg
