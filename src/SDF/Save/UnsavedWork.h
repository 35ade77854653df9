#pragma once

#include "Common/Export.h"

namespace vnx::SDF {

class SDFDoc;

/// Whether somebody has changed the document since it was opened or saved. `SDFDoc::IsModified` also tells of what had
/// to be mended or drawn to open it.
VNX_API bool HasUnsavedWork(const SDFDoc& doc);
/// Up to now, everything has been changed to open it.
void NoteOpened(const SDFDoc& doc);

}  // namespace vnx::SDF
