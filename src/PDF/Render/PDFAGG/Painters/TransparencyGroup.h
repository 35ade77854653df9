#pragma once

namespace vnx::PDF {

class ContentPainter;
class Element;

/// Draws the reader's current element, a form that is a transparency group, within the clip of the painter's surface:
/// its content into a buffer of its own, and that as one image with the form's opacity, blend mode and soft mask.
void DrawGroup(ContentPainter& painter, Element& form);

}  // namespace vnx::PDF
