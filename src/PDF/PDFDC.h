#pragma once

#include <cstdint>
#include <memory>

#include "Common/Export.h"
#include "Common/UString.h"
#include "PDF/Page.h"

namespace vnx::PDF {

/// Puts on a page what a program draws with any library that writes PostScript. It takes Ghostscript.
///
///     PDFDC drawing;
///     surface.Open(drawing.Begin(page, rect));  // one page
///     ...
///     drawing.End();
class VNX_API PDFDC {
public:
    PDFDC();
    ~PDFDC();

    /// Points of the drawing to an inch of the page; at first 72.
    void SetDPI(uint32_t dpi) { m_dpi = dpi; }

    /// Returns the path of the file to draw into. Nobody else can read it, and it goes away at `End`.
    /// What is drawn is centred in the rectangle and cut to it; without `keep_aspect` it is stretched to fill it.
    UString Begin(const Page& page, const Rect& rect, bool keep_aspect = true);
    /// The file must be complete. Also when this throws, the next drawing can begin.
    void End();

private:
    struct Drawing;

    std::unique_ptr<Drawing> mp_drawing;
    uint32_t m_dpi = 72;
};

}  // namespace vnx::PDF
