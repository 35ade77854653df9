#pragma once

#include "SDF/DocImpl.h"

namespace vnx::SDF {

/// A document has it when something was removed from it for good. Then its next save leaves out all that nothing refers
/// to, as with `SDFDoc::e_remove_unused`: older versions of what was removed may be among that. `DocSaver` asks for it,
/// and `SavedFile::Commit` drops it.
struct UnusedObjectsBan : DocAttachment {};

inline void BanUnusedObjects(DocImpl& doc) { doc.GetAttachment<UnusedObjectsBan>(); }

}  // namespace vnx::SDF
