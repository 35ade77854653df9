#pragma once

#include <memory>

#include "PDF/OCG/Context.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF::OCG {

// Null for a document without layers. What they start with is read once, and again when the layers have changed.

/// The layers as the document has them when it is opened.
std::unique_ptr<Context> MakeInitialContext(SDF::SDFDoc& doc);
/// The same, with those switched that want to be for viewing.
std::unique_ptr<Context> MakeViewingContext(SDF::SDFDoc& doc);

}  // namespace vnx::PDF::OCG
