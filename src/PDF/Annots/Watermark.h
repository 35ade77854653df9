#pragma once

#include "PDF/Annot.h"

namespace vnx::PDF::Annots {

/// A picture that is printed at a fixed size and place. Its appearance is the caller's to give.
class VNX_API Watermark : public Annot {
public:
    explicit Watermark(SDF::Obj* dict = nullptr) : Annot(dict) {}
    static Watermark Create(SDF::SDFDoc& doc, const Rect& pos) {
        return Watermark(Annot::Create(doc, e_Watermark, pos).GetSDFObj());
    }
};

}  // namespace vnx::PDF::Annots
