#pragma once

#include "Common/Export.h"

namespace vnx::SDF {

class SDFDoc;

/// Whether what has the document's file name now is somebody else's work: neither the file that it was opened from, nor
/// the one that it was saved to last. A save would replace it without a word.
VNX_API bool IsFileOfOthers(const SDFDoc& doc);

}  // namespace vnx::SDF
