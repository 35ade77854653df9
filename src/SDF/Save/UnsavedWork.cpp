#include "SDF/Save/UnsavedWork.h"

#include "SDF/DocImpl.h"
#include "SDF/SDFDoc.h"
#include "SDF/Save/DocSaver.h"

namespace vnx::SDF {

namespace {

struct OpenedState : DocAttachment {
    uint64_t change_count = 0;
};

}  // namespace

bool HasUnsavedWork(const SDFDoc& doc) {
    DocImpl& impl = doc.GetImpl();
    return doc.IsModified() &&
           (impl.GetChangeCount() != impl.GetAttachment<OpenedState>().change_count || ChangesKey(impl));
}

void NoteOpened(const SDFDoc& doc) {
    doc.GetImpl().GetAttachment<OpenedState>().change_count = doc.GetImpl().GetChangeCount();
}

}  // namespace vnx::SDF
