#pragma once

namespace vnx::PDF {

class ContentPainter;
class Element;

/// Draws the reader's current element, text in a Type 3 font, by the procedures of its glyphs.
/// The text render mode plays no part.
void DrawType3Text(ContentPainter& painter, Element& text);

}  // namespace vnx::PDF
