#pragma once

namespace vnx::PDF {

class ContentPainter;
class Element;

/// Draws the reader's current element, text in a Type 3 font, by the procedures of its glyphs.
/// Of the text render modes only the invisible one counts.
void DrawType3Text(ContentPainter& painter, Element& text);

}  // namespace vnx::PDF
