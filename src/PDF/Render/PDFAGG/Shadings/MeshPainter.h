#pragma once

#include "PDF/Render/PDFAGG/Shadings/ShadingColors.h"
#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

/// Paints a shading of type 4 to 7 through the clip.
void PaintMeshes(Surface& surface, ShadingColors& colors, const Common::Matrix2D& matrix);

}  // namespace vnx::PDF
