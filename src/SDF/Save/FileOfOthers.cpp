#include "SDF/Save/FileOfOthers.h"

#include "SDF/DocImpl.h"
#include "SDF/SDFDoc.h"

namespace vnx::SDF {

bool IsFileOfOthers(const SDFDoc& doc) {
    const auto file = Platform::GetFileStamp(doc.GetFileName().ConvertToUtf8());
    return file && *file != doc.GetImpl().GetInputStamp();
}

}  // namespace vnx::SDF
