#pragma once

#include "SDF/Obj.h"

namespace vnx::SDF {

class DocImpl;

/// Tells that something new takes the place of `old`, or that it was removed for good: an answer, say, or what shows
/// it. Unless something still uses it, the next full save leaves it out, with the texts and pictures that it refers to.
VNX_API void NoteReplaced(const Obj& old);

/// For a save. An update can't take back what the file has, so that waits for a full save. Only attached files become
/// null at once: who checks for PDF/A looks at all objects.
void FreeReplaced(DocImpl& doc, bool is_update);

}  // namespace vnx::SDF
