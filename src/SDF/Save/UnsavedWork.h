#pragma once

#include "Common/Export.h"

namespace vnx::SDF {

class SDFDoc;

/// Whether somebody has changed the document, and its file lacks that. `SDFDoc::IsModified` also tells of what had to
/// be mended or drawn to open it, and of nothing once it was saved into memory, to be sent for example.
VNX_API bool HasUnsavedWork(const SDFDoc& doc);
/// Up to now, everything has been changed to open it.
void NoteOpened(const SDFDoc& doc);
/// After a save: whether it has left the document's file without somebody's work.
void NoteSaved(const SDFDoc& doc, bool is_file_outdated);

}  // namespace vnx::SDF
