// The tools that draw shapes.
#include "PDF/Annots/Ink.h"
#include "PDF/Annots/Line.h"
#include "PDF/Annots/PolyLine.h"
#include "PDF/Annots/Redaction.h"
#include "PDFCtrlWX/Tools/AnnotCreator.h"

namespace vnx::PDF::Tools {

namespace {

constexpr int e_min_stroke_step = 2;  // pixels

void DrawInRed(wxDC& dc) {
    dc.SetPen(*wxRED_PEN);
    dc.SetBrush(*wxTRANSPARENT_BRUSH);
}

Rect RectOf(Point from, Point to) { return Rect(from.x, from.y, to.x, to.y); }

/// Makes an annotation out of what a drag spans.
class ShapeCreator : public DragTool {
public:
    using DragTool::DragTool;

    void OnLeftUp(wxPoint point, int /*flags*/) override { EndDrag(point); }

protected:
    /// Returns whether something has been created.
    bool EndDrag(wxPoint point) {
        const int page_num = GetTargetPage(point);
        return m_mouse_down && ChangePage(page_num, [&](Page& page) {
                   Create(page, ToPagePoint(m_down_pt, page_num), ToPagePoint(point, page_num));
               });
    }
    virtual void Create(Page& page, Point from, Point to) = 0;
};

class RectCreate : public ShapeCreator {
    using ShapeCreator::ShapeCreator;

    void Create(Page& page, Point from, Point to) override {
        Annot square = CreateAnnot("Square");
        square.SetRect(RectOf(from, to));
        AddMarkup(page, square);
    }
};

class OvalCreate : public ShapeCreator {
    using ShapeCreator::ShapeCreator;

    void Create(Page& page, Point from, Point to) override {
        Annots::Markup circle(CreateAnnot("Circle").GetSDFObj());
        circle.SetRect(RectOf(from, to));
        circle.SetContentRect(RectOf(from, to));
        AddMarkup(page, circle);
    }

    void DrawShape(wxDC& dc) const override { dc.DrawEllipse(Span(m_down_pt, m_last_pt)); }
};

class LineCreate : public ShapeCreator {
    using ShapeCreator::ShapeCreator;

    void Create(Page& page, Point from, Point to) override {
        Annots::Line line(CreateAnnot(GetMode() == PDFView::e_arrow_create ? "Arrow" : "Line").GetSDFObj());
        line.SetRect(RectOf(from, to));
        line.SetStartPoint(from);
        line.SetEndPoint(to);
        AddMarkup(page, line);
    }

    void DrawShape(wxDC& dc) const override { dc.DrawLine(m_down_pt, m_last_pt); }
};

class RedactionCreate : public ShapeCreator {
public:
    using ShapeCreator::ShapeCreator;

    void OnLeftUp(wxPoint point, int /*flags*/) override {
        if (EndDrag(point))
            ReturnToPanTool();
    }

private:
    void Create(Page& page, Point from, Point to) override {
        auto redaction = Annots::Redaction::Create(GetDoc(), RectOf(from, to));
        page.AnnotPushBack(redaction.GetSDFObj());
        redaction.RefreshAppearance();
    }

    void DrawShape(wxDC& dc) const override {
        dc.SetPen(*wxMEDIUM_GREY_PEN);
        DragTool::DrawShape(dc);
    }
};

/// Each click adds a corner, and a double click ends the shape.
class PolylineCreate : public AnnotCreator {
public:
    using AnnotCreator::AnnotCreator;

    void OnMouseMove(wxPoint point, int /*flags*/) override {
        if (m_vertices.empty())
            return;
        const wxPoint end = ToScreenPoint(m_vertices.back());
        m_view.RefreshRect(Span(end, m_last_pt).Union(Span(end, point)).Inflate(2), false);
    }

    void OnLeftUp(wxPoint point, int /*flags*/) override {
        if (!m_view.HasPlaceFor(m_page_num))
            m_vertices.clear();  // they are of a page that the reader has left
        if (m_vertices.empty())
            m_page_num = GetTargetPage(point);
        if (m_mouse_down && m_page_num > 0)
            m_vertices.push_back(ToPagePoint(point, m_page_num));
        m_view.Refresh(false);
    }

    void OnLeftDClick(wxPoint /*point*/, int /*flags*/) override {
        if (m_vertices.empty())
            return;
        ChangePage(m_page_num, [&](Page& page) {
            const bool is_closed = GetMode() == PDFView::e_polygon_create;
            Annots::PolyLine shape(CreateAnnot(is_closed ? "Polygon" : "PolyLine").GetSDFObj());
            const Point end = m_vertices.back();
            shape.SetRect(Rect(end.x, end.y, end.x + 1, end.y + 1));
            for (size_t i = 0; i < m_vertices.size(); ++i)
                shape.SetVertex(static_cast<int>(i), m_vertices[i]);
            page.AnnotPushBack(shape.GetSDFObj());
            shape.RefreshAppearance();
        });
        ReturnToPanTool();
    }

    void OnDraw(wxDC& dc) override {
        if (m_vertices.empty() || !m_view.HasPlaceFor(m_page_num))
            return;
        DrawInRed(dc);
        wxPoint last = ToScreenPoint(m_vertices.front());
        for (const Point& vertex : m_vertices) {
            const wxPoint next = ToScreenPoint(vertex);
            dc.DrawLine(last, next);
            last = next;
        }
        dc.DrawLine(last, m_last_pt);
    }

private:
    wxPoint ToScreenPoint(Point vertex) const {
        const Point point = m_view.ConvPagePtToScreenPt(vertex, m_page_num);
        return wxPoint(wxRound(point.x), wxRound(point.y));
    }

    int m_page_num = 0;
    std::vector<Point> m_vertices;  ///< In page space, so that the view may scroll in between.
};

/// Each stroke is an annotation of its own.
class FreehandCreate : public AnnotCreator {
public:
    using AnnotCreator::AnnotCreator;

    void OnLeftDown(wxPoint point, int /*flags*/) override { m_stroke = {point}; }

    void OnMouseMove(wxPoint point, int /*flags*/) override {
        if (!m_mouse_down || m_stroke.empty())
            return;
        const wxPoint step = point - m_stroke.back();
        if (std::abs(step.x) <= e_min_stroke_step && std::abs(step.y) <= e_min_stroke_step)
            return;
        m_view.RefreshRect(Span(m_stroke.back(), point).Inflate(2), false);
        m_stroke.push_back(point);
    }

    void OnLeftUp(wxPoint point, int /*flags*/) override {
        const std::vector<wxPoint> stroke = std::exchange(m_stroke, {});
        m_view.Refresh(false);
        if (!m_mouse_down || stroke.size() < 3)
            return;
        const int page_num = GetTargetPage(point);
        ChangePage(page_num, [&](Page& page) {
            Annots::Ink ink(CreateAnnot("Ink"));
            const Point start = ToPagePoint(stroke.front(), page_num);
            ink.SetRect(RectOf(start, start));
            uint32_t index = 0;
            for (const wxPoint& place : stroke)
                ink.SetPoint(0, index++, ToPagePoint(place, page_num));
            ink.SetPoint(0, index, ToPagePoint(point, page_num));
            page.AnnotPushBack(ink.GetSDFObj());
            ink.RefreshAppearance();
        });
    }

    void OnDraw(wxDC& dc) override {
        DrawInRed(dc);
        if (m_stroke.size() > 1)
            dc.DrawLines(static_cast<int>(m_stroke.size()), m_stroke.data());
    }

private:
    std::vector<wxPoint> m_stroke;
};

}  // namespace

std::unique_ptr<Tool> CreateShapeTool(PDFView::ToolMode mode, PDFViewWX& view) {
    switch (mode) {
        case PDFView::e_line_create:
        case PDFView::e_arrow_create:
            return std::make_unique<LineCreate>(mode, view);
        case PDFView::e_rect_create:
            return std::make_unique<RectCreate>(mode, view);
        case PDFView::e_oval_create:
            return std::make_unique<OvalCreate>(mode, view);
        case PDFView::e_redaction_create:
            return std::make_unique<RedactionCreate>(mode, view);
        case PDFView::e_polygon_create:
        case PDFView::e_polyline_create:
            return std::make_unique<PolylineCreate>(mode, view);
        case PDFView::e_ink_create:
            return std::make_unique<FreehandCreate>(mode, view);
        default:
            return nullptr;
    }
}

}  // namespace vnx::PDF::Tools
