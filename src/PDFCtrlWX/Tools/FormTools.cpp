// The tools that draw links and form fields, with a dialog after each drag.
#include "PDF/Annots/Widget.h"
#include "PDFCtrlWX/Dialogs/Annots/AnnotDialogs.h"
#include "PDFCtrlWX/Dialogs/Fields/FieldCreation.h"
#include "PDFCtrlWX/Dialogs/Fields/FieldDialog.h"
#include "PDFCtrlWX/Tools/AnnotCreator.h"

namespace vnx::PDF::Tools {

namespace {

/// By the mode, from `e_text_field_create` on.
constexpr struct {
    Field::Type type;
    bool is_combo;
} field_tools[] = {
    {Field::e_text,   false},
    {Field::e_check,  false},
    {Field::e_radio,  false},
    {Field::e_choice, false},
    {Field::e_choice, true },
    {Field::e_button, false},
};

void CreateField(PDFViewWX& view, PDFView::ToolMode mode, int page_num, const Rect& rect) {
    const auto [type, is_combo] = field_tools[mode - PDFView::e_text_field_create];
    const ShownDoc doc(view.GetDialogView());
    Annot widget;
    {
        const PDFDocLock lock = view.LockDocForEdit();
        Field field = doc.Get()->FieldCreate(MakeUniqueFieldName(*doc.Get(), type), type);
        if (is_combo)
            field.SetFlag(Field::e_combo, true);
        widget = Annots::Widget::Create(doc.Get()->GetSDFDoc(), rect, field);
        ApplyDefaultWidgetSettings(widget, view.GetConfig().GetDefaultAnnot(GetDefaultWidgetName(type, is_combo)));
    }
    const bool is_wanted = ShowFieldProperties(view.GetDialogView(), widget);
    if (!doc)
        return;
    const PDFDocLock lock = view.LockDocForEdit();
    if (is_wanted) {
        doc.Get()->GetPage(page_num).AnnotPushBack(widget.GetSDFObj());
        widget.RefreshAppearance();
    } else {
        RemoveFromFieldArray(doc.Get()->GetAcroForm()->FindArray("Fields"), widget.GetSDFObj());
    }
}

class FormCreate : public DragTool {
public:
    using DragTool::DragTool;

    void OnLeftUp(wxPoint point, int /*flags*/) override {
        const int page_num = GetTargetPage(point);
        if (!m_mouse_down || page_num < 1)
            return;
        const Point from = ToPagePoint(m_down_pt, page_num), to = ToPagePoint(point, page_num);
        const Rect rect = CommonRect(from.x, from.y, to.x, to.y).Normalized();
        m_view.Refresh(false);
        // The dialog handles events of its own, so this one ends first.
        m_view.CallAfter([&view = m_view, shown = ShownDoc(m_view.GetDialogView()), mode = GetMode(), page_num, rect] {
            if (!shown)
                return;
            const DialogNotice notice(view.GetHandlers());
            if (mode == PDFView::e_link_create)
                CreateLinkWithDialog(view.GetDialogView(), page_num, rect, view.GetConfig().GetDefaultAnnot("Link"));
            else
                CreateField(view, mode, page_num, rect);
        });
    }

private:
    void DrawShape(wxDC& dc) const override {
        if (GetMode() == PDFView::e_link_create)
            dc.SetPen(wxPen(*wxBLACK, 2));
        DragTool::DrawShape(dc);
    }
};

}  // namespace

std::unique_ptr<Tool> CreateFormTool(PDFView::ToolMode mode, PDFViewWX& view) {
    const bool is_for_forms = mode >= PDFView::e_text_field_create && mode <= PDFView::e_link_create;
    return is_for_forms ? std::make_unique<FormCreate>(mode, view) : nullptr;
}

}  // namespace vnx::PDF::Tools
