#pragma once

#include "Convert/OutputOptions.h"

namespace vnx::SDF {
class Obj;
}

// The settings that a dictionary brings. Null stands for an empty one.

namespace vnx::PDF::convert_detail {

XPSOutputOptions ReadXpsOptions(const SDF::Obj* options);
ZBVOutputOptions ReadZbvOptions(const SDF::Obj* options);
SVGOutputOptions ReadSvgOptions(const SDF::Obj* options);
HTMLOutputOptions ReadHtmlOptions(const SDF::Obj* options);
EPUBOutputOptions ReadEpubOptions(const SDF::Obj* options);
TiffOutputOptions ReadTiffOptions(const SDF::Obj* options);

}  // namespace vnx::PDF::convert_detail
