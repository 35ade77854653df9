#pragma once

#include <memory>

#include "PDF/Annots/Widget.h"

class wxDC;
class wxKeyEvent;

namespace vnx::PDF {

class PDFViewWX;

/// The outline of the form field that has the keyboard, where no editor lies over it.
class FieldHighlight {
public:
    /// Null unless the annotation is a widget.
    static std::unique_ptr<FieldHighlight> Create(PDFViewWX& view, const Annot& annot, int page_num);

    const Annots::Widget& GetWidget() const { return m_widget; }
    int GetPageNumber() const { return m_page; }
    void SetPageNumber(int page_num) { m_page = page_num; }
    void Draw(wxDC& dc) const;
    /// Whether it has taken the key. It may be gone then.
    bool OnKeyDown(const wxKeyEvent& event);

private:
    FieldHighlight(PDFViewWX& view, const Annot& annot, int page_num)
        : m_widget(annot.GetSDFObj()), m_view(view), m_page(page_num) {}

    Annots::Widget m_widget;
    PDFViewWX& m_view;
    int m_page;
};

}  // namespace vnx::PDF
