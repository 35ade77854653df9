#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "PDF/OCG/Context.h"
#include "PDF/RasterizerOptions.h"
#include "PDF/View/PageLayout.h"
#include "PDF/View/ViewBuffer.h"

namespace vnx::PDF {

/// How the canvas and the edges of its pages look.
struct CanvasLook {
    ViewBuffer::Color background = ViewBuffer::MakeColor(190, 190, 190, 255);
    ViewBuffer::Color page = ViewBuffer::MakeColor(255, 255, 255, 255);
    bool has_page_borders = true;
    bool has_grid = false;  ///< Squares in place of the page's colour, to show what is transparent.
    int grid_x = 0, grid_y = 0;
};

/// One drawing, complete in itself: the thread that draws it asks the engine for nothing that the host may change
/// meanwhile. The document stays, since whoever takes it away cancels the drawing first.
struct RenderPass {
    PDFDoc* doc = nullptr;
    double x = 0, y = 0;  ///< The point of the canvas at the buffer's upper left corner.
    double zoom = 1;
    PixelArea area;                        ///< What is drawn of the buffer.
    std::vector<PagePlacement> pages;      ///< Those that the area shows.
    int current_page = 0, page_count = 0;  ///< What the host hears; with page 0, nothing.
    bool is_ahead = false;                 ///< None of it is on view as yet.

    CanvasLook look;
    std::vector<QuadPoint> highlight;  ///< Selected text, in pixels.
    RasterizerOptions options;
    std::optional<OCG::Context> layers;

    /// Set once all of it has been drawn.
    std::shared_ptr<std::atomic<bool>> is_complete = std::make_shared<std::atomic<bool>>(false);

    /// From the page space of one of the pages to pixels.
    Common::Matrix2D GetMatrix(const PagePlacement& page) const;
    /// The pixels of a page. Its border surrounds them.
    PixelBox GetPaper(const PagePlacement& page) const;
    /// What a box shows of the canvas.
    CommonRect GetRegion(const PixelBox& box) const;
};

/// Paints the canvas and the empty pages.
void PaintCanvas(const RenderPass& pass, ViewBuffer& buffer);

}  // namespace vnx::PDF
