#include "SDF/SDFLinarDoc.h"

#include "SDF/DocImpl.h"
#include "SDF/Save/DocSaver.h"
#include "SDF/Save/Linearize/LinInfo.h"

namespace vnx::SDF {

void SDFLinarDoc::LinO(bool use_object_streams) {
    try {
        DocImpl& doc = GetImpl();
        CheckUnlocked(doc);
        const LinInfo info = LinearizeObjects(doc, use_object_streams);
        RequireFullSave();  // the file knows the objects by their old numbers
        doc.Renumber(info.numbers, info.size);
        for (Indirect* record : doc.GetXRef().Records())
            if (record)
                record->NotifyModified(true);
    } catch (...) {
        RethrowAsSaveError(true);
    }
}

}  // namespace vnx::SDF
