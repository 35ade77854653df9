#pragma once

#include "PDF/Annot.h"

namespace vnx::PDF::Annots {

/// An area that plays a film.
class VNX_API Movie : public Annot {
public:
    explicit Movie(SDF::Obj* dict = nullptr) : Annot(dict) {}
    static Movie Create(SDF::SDFDoc& doc, const Rect& pos);

    UString GetTitle() const;
    void SetTitle(const UString& title);
    /// When it is activated. Also true for one that has a dictionary of how to play it.
    bool IsToBePlayed() const;
    void SetToBePlayed(bool is_played);
};

}  // namespace vnx::PDF::Annots
