#include "PDF2XPS/Paint/PaintWriter.h"

#include "Common/Fractions.h"

namespace vnx::pdf2xps {

using PDF::GState;

Paint PaintWriter::GetPaint(PDF::ContentWalker&, const GState& state, GState::Side side, const Common::Matrix2D&,
                            const CommonRect&, double opacity) {
    const GState::Paint& paint = state.GetPaint(side);
    if (IsPattern(state, side))
        return {};
    PDF::ColorPt color;
    if (m_page.is_in_luminosity) {
        paint.color_space.Convert2Gray(paint.color, color);
        return {std::make_shared<xps::SolidColorBrush>(xps::Color(ClampUnit(color.Get(0)) * opacity, 0, 0, 0))};
    }
    paint.color_space.Convert2RGB(paint.color, color);
    return {std::make_shared<xps::SolidColorBrush>(
        xps::Color(opacity, ClampUnit(color.Get(0)), ClampUnit(color.Get(1)), ClampUnit(color.Get(2))))};
}

std::shared_ptr<const xps::Brush> PaintWriter::GetOpacityMask(PDF::ContentWalker&, const GState&,
                                                              const Common::Matrix2D&) {
    return nullptr;
}

void PaintWriter::WriteImage(PDF::ContentWalker&, const PDF::Element&) {}

void PaintWriter::WriteShading(PDF::ContentWalker&, const PDF::Element&) {}

}  // namespace vnx::pdf2xps
