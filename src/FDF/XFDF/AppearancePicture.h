#pragma once

#include <vector>

#include "PDF/PDFDoc.h"
#include "PDF/PDFDraw.h"

namespace vnx::FDF::xfdf {

/// Draws what annotations look like, for formats that know no appearance streams.
/// One serves all annotations of an export, and changes none of their documents.
class AppearancePictures {
public:
    /// A PNG file of the normal appearance, as it fills the annotation's rectangle, on a transparent ground.
    /// Empty when there is nothing to see, or it can't be drawn.
    std::vector<uint8_t> MakePNG(SDF::Obj* annot);

private:
    PDF::Page MakePage(SDF::Obj* appearance, const PDF::Rect& box);

    PDF::PDFDoc m_scratch;
    PDF::PDFDraw m_draw;
};

}  // namespace vnx::FDF::xfdf
