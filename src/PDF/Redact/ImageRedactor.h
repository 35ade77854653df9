#pragma once

#include "PDF/Image/ImageBase.h"
#include "PDF/Redact/Coverage.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF::Redact {

/// Makes a new image without the pixels that the redactions touch, in its masks too. `to_page` maps the unit square,
/// which the image fills, to the page. An image XObject gets the new image under its old number, so that it is gone
/// wherever it is drawn. Returns the image to draw; throws when this one can't be read.
SDF::Obj* RedactImage(SDF::SDFDoc& doc, const ImageBase& image, const Common::Matrix2D& to_page, const Areas& areas);

}  // namespace vnx::PDF::Redact
