#pragma once

#include <memory>
#include <vector>

#include "SDF/DocImpl.h"
#include "SDF/FileStream.h"
#include "SDF/Indirect.h"

namespace vnx::SDF {

/// Whoever reads content goes on with what was there when he began, also if it is erased, replaced or freed meanwhile.
/// So the document keeps that until all have ended. It belongs to no object any more, and gets into no file.
struct OpenReadings : DocAttachment {
    /// A reading is open for as long as it has one; the document may go first.
    using Token = std::shared_ptr<const void>;

    static Token Open(DocImpl& doc) { return doc.GetAttachment<OpenReadings>().token; }
    static bool HasAny(const DocImpl& doc) {
        const OpenReadings* readings = doc.FindAttachment<OpenReadings>();
        return readings && readings->token.use_count() > 1;
    }

    /// After a save, what was removed can't be read from the new file. Trying to will throw.
    void LoseFile() const {
        for (const ObjPtr& value : removed)
            if (auto* stream = value->As<FileStream>(); stream && !stream->IsNewStream())
                stream->Rebind({.offset = Indirect::e_unset_offset});
    }

    const Token token = std::make_shared<char>();
    std::vector<ObjPtr> removed;
};

}  // namespace vnx::SDF
