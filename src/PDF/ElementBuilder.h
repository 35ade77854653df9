#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "Common/Export.h"
#include "PDF/Element.h"
#include "PDF/Page.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

class ElementBuilderImpl;
class Image;
class PDFDoc;

/// Makes the elements of new content, for an ElementWriter. There is one element, good until the next is started.
/// Its state, and whether paths are filled and stroked, hold for the next, too. Groups take back the state, Reset both.
/// What can't be made, such as text without a font, gives an element of type e_null.
class VNX_API ElementBuilder {
public:
    ElementBuilder();
    ~ElementBuilder();

    /// Starts anew from a copy of the state; from the default one for null, and for the state of an overlay.
    void Reset(const GState* gs = nullptr);  ///< End open groups first: `CreateGroupEnd` can't do so afterwards.

    /// An image fills the unit square. The matrix or rectangle that places it stays in force.
    Element* CreateImage(const Image& img);
    Element* CreateImage(const Image& img, const Common::Matrix2D& mtx);
    Element* CreateImage(const Image& img, double x, double y, double hscale, double vscale);
    Element* CreateForm(SDF::Obj* form);
    /// A new form in the page's document that shows the page as displayed, with all annotations that show on the screen
    /// or on paper, as `PDFDoc::FlattenAnnotations` does. Those of a layer stay in it.
    Element* CreateForm(const Page& page);
    /// The same in `doc`. Every call copies anew what the page shares with others, such as fonts. For several pages,
    /// give what `PDFDoc::ImportPages` returns to the one above, and save with `e_remove_unused`.
    Element* CreateForm(const Page& page, PDFDoc& doc);
    Element* CreateShading(const Shading& sh);

    Element* CreateGroupBegin();
    Element* CreateGroupEnd();
    /// With the tag "P".
    Element* CreateMarkedContentBegin(SDF::ObjPtr properties);
    Element* CreateMarkedContentEnd();

    // Text. Each run starts where the one before ended.

    Element* CreateTextBegin();
    Element* CreateTextBegin(const Font& font, double font_sz);
    Element* CreateTextEnd();
    /// The bytes are character codes of the font: with the standard fonts those of Windows-1252, not UTF-8.
    Element* CreateTextRun(std::string_view text_data);
    Element* CreateTextRun(std::string_view text_data, const Font& font, double font_sz);
    /// For fonts whose codes are Unicode values, such as `Font::CreateCIDTrueTypeFont` makes. Others show nonsense.
    Element* CreateUnicodeTextRun(std::u16string_view text_data);
    Element* CreateUnicodeTextRun(std::u16string_view text_data, const Font& font, double font_sz);
    /// Down by the leading, which is 0 until `GState::SetLeading`.
    Element* CreateTextNewLine();
    /// From the start of the present line.
    Element* CreateTextNewLine(double dx, double dy);

    // Paths. They paint nothing until the element is told to fill or stroke.

    Element* CreateRect(double x, double y, double width, double height);
    Element* CreateEllipse(double cx, double cy, double rx, double ry);
    /// As PathData holds them.
    Element* CreatePath(std::span<const double> points, std::span<const uint8_t> seg_types);

    void PathBegin();
    void MoveTo(double x, double y);
    void LineTo(double x, double y);
    void CurveTo(double cx1, double cy1, double cx2, double cy2, double x2, double y2);
    void Rect(double x, double y, double width, double height);
    /// A line to, and then along, a part of the ellipse in the rectangle. Degrees count counter-clockwise.
    void ArcTo(double x, double y, double width, double height, double start, double extent);
    /// An arc from the current point, as in SVG; `rx` turns the ellipse, in radians.
    void ArcTo(double xr, double yr, double rx, bool isLargeArc, bool sweep, double endX, double endY);
    void Ellipse(double cx, double cy, double rx, double ry);
    void ClosePath();
    Element* PathEnd();

private:
    ElementBuilderImpl& Start();
    void AppendCurves(std::span<const Point> points);

    std::unique_ptr<ElementBuilderImpl> mp_impl;
};

}  // namespace vnx::PDF
