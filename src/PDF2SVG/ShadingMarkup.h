#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "Common/CommonRect.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Shading/Shading.h"

namespace vnx::pdf2svg {

using Rgb = std::array<uint8_t, 3>;

Rgb ToRgb(const PDF::ColorPt& color, const PDF::ColorSpace& color_space);
/// "#RRGGBB"
std::string MakeColor(const PDF::ColorPt& color, const PDF::ColorSpace& color_space);

/// How a pattern's shading differs from one that is painted by itself: it has a background.
enum class ShadingUse { e_alone, e_in_pattern };

/// Whether SVG can show the shading as a gradient. The others become pictures.
bool IsGradient(const PDF::Shading& shading);
/// `matrix`: from the space of the shading to that of what is painted.
void AppendGradient(const PDF::Shading& shading, ShadingUse use, const std::string& id, const Common::Matrix2D& matrix,
                    std::string& out);

/// A PNG file of what the shading shows in `area`, into which `matrix` leads.
std::vector<uint8_t> DrawShading(const PDF::Shading& shading, ShadingUse use, const Common::Matrix2D& matrix,
                                 const CommonRect& area, const PDF::RasterSize& size);

}  // namespace vnx::pdf2svg
