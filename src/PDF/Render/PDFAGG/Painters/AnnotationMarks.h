#pragma once

#include "PDF/Render/PDFAGG/RenderPage.h"

namespace vnx::PDF {

/// Makes the border of a link the surface's shape. Its width is in device pixels: it thins when the page is reduced,
/// but doesn't grow when it is magnified.
void AddBorderShape(Surface& surface, const CommonRect& rect, const LinkBorder& border);

}  // namespace vnx::PDF
