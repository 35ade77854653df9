#pragma once

#include <span>
#include <string>

#include "PDF/Page.h"
#include "PDF/Text/TextQuad.h"

namespace vnx::PDF {

inline constexpr const char* e_text_data_namespace = "http://schemas.gelvane.example/morvellan/2014/02";

/// The XML with which a web viewer searches and selects the text of a page: its characters, their source offsets, the
/// lines and words, and a quadrilateral for each character. What can't be read of a damaged page is left out.
/// Coordinates are in 1/96 inch from the upper left corner of the page as it is shown.
std::string FormatTextData(const Page& page);

/// Quadrilaterals as few numbers, between commas: "Q" and the eight of each that is turned, "R" and two corners of a
/// lone box, or "S", the bottom and top of a row of boxes, and the left and right of each.
std::string CompressQuads(std::span<const TextQuad> quads);

/// Level and upright within half a degree.
bool IsHorizontalRect(const TextQuad& quad);

}  // namespace vnx::PDF
