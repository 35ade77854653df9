#pragma once

#include "PDF/View/PageLayout.h"

namespace vnx::PDF {

/// The canvas of a view: its pages, and the room around them, which is as wide on the screen at every zoom.
class VNX_API ViewLayout {
public:
    double zoom = 1;  ///< Pixels for each unit of the canvas.

    // In pixels.
    double column_spacing = 10;
    double row_spacing = 10;
    double horizontal_padding = 10;
    double vertical_padding = 10;

    PageLayout pages;

    double GetCanvasWidth() const;
    double GetCanvasHeight() const;

    /// Of any page of the document. `with_padding` false counts from the corner of the first page.
    PagePlacement GetPagePlacement(int page_num, bool with_padding = true) const;
    /// The pages that share an area with the region, in the order of reading.
    std::vector<PagePlacement> GetPagesInRect(const CommonRect& region) const;
    /// -1 where there is none.
    int GetPageAt(Point canvas_pt) const;

    /// What makes the pages fit a view of that size; the present zoom for `e_zoom`.
    double GetFitZoom(PDFView::PageViewMode mode, int width, int height, int current_page) const;

private:
    /// The rows from one height of the canvas to the other, as first and last.
    std::pair<int, int> FindRows(double top, double bottom) const;
    void AddSpacing(PagePlacement& page, bool with_padding) const;
};

}  // namespace vnx::PDF
