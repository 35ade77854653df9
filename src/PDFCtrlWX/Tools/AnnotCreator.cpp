#include "PDFCtrlWX/Tools/AnnotCreator.h"

#include "PDF/Annots/Markup.h"

namespace vnx::PDF::Tools {

void AnnotCreator::AddMarkup(Page& page, Annot annot) const {
    page.AnnotPushBack(annot.GetSDFObj());
    annot.RefreshAppearance();  // it may grow
    page.AnnotPushBack(Annots::CreateDefaultPopup(Annots::Markup(annot.GetSDFObj()), GetDoc()).GetSDFObj());
}

void AnnotCreator::AddMarkup(Page& page, Annot annot, const Rect& popup_rect) const {
    page.AnnotPushBack(annot.GetSDFObj());
    annot.RefreshAppearance();
    auto popup = Annots::Popup::Create(GetDoc(), popup_rect);
    popup.SetParent(annot);
    Annots::Markup(annot.GetSDFObj()).SetPopup(popup);
    page.AnnotPushBack(popup.GetSDFObj());
}

void DragTool::OnMouseMove(wxPoint point, int /*flags*/) {
    if (m_mouse_down)
        RefreshDrag(point);
}

void DragTool::OnDraw(wxDC& dc) {
    if (!m_mouse_down)
        return;
    dc.SetPen(*wxRED_PEN);
    dc.SetBrush(*wxTRANSPARENT_BRUSH);
    DrawShape(dc);
}

void DragTool::DrawShape(wxDC& dc) const { dc.DrawRectangle(Span(m_down_pt, m_last_pt)); }

}  // namespace vnx::PDF::Tools
