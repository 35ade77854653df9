#pragma once

#include "SDF/Obj.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF::acroforms {

/// The array that a node of the field tree stands in, or should. It may be missing.
SDF::Obj* GetSiblings(const SDF::Obj* node);

/// Whether somebody has signed the document, so that a save which writes the file anew breaks a signature.
bool IsSigned(const SDF::SDFDoc& doc);

}  // namespace vnx::PDF::acroforms
