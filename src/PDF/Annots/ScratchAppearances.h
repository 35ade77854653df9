#pragma once

#include <memory>
#include <unordered_map>

#include "PDF/Annot.h"

namespace vnx::PDF::Annots {

/// Makes the one that an annotation lacks. Its text takes the room that the page has, also where it doesn't say itself
/// on which page it is.
void MakeAppearance(Annot annot, const Page& page);

/// Makes the appearances that annotations lack in a document of its own, so that theirs is only read.
/// They are good while this lives.
class ScratchAppearances {
public:
    struct Appearance {
        SDF::Obj* stream;  ///< null when there is nothing to show
        CommonRect rect;   ///< on the page; a new appearance may need more room than the annotation has
    };

    ScratchAppearances();
    ~ScratchAppearances();

    /// The annotation's own normal appearance, or else a new one, which is made once: a page may list an annotation
    /// any number of times. Pop-ups and links get none.
    Appearance FindOrCreate(const Annot& annot, const Page& page);
    Appearance Create(const Annot& annot, const Page& page);

private:
    SDF::SDFDoc& GetDoc();
    SDF::Obj* CreateForWidget(const Annot& annot);

    std::unique_ptr<SDF::SDFDoc> mp_doc;
    std::unordered_map<const SDF::Obj*, Appearance> m_made;  ///< by the annotation's object
};

}  // namespace vnx::PDF::Annots
