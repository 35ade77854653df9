#pragma once

#include <memory>

#include "PDF/OCG/Context.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF::OCG {

/// The layers as the document has them when it is opened. Null for a document without layers.
std::unique_ptr<Context> MakeInitialContext(SDF::SDFDoc& doc);

}  // namespace vnx::PDF::OCG
