#pragma once

#include "PDF/Annots/Markup.h"

namespace vnx::PDF::Annots {

/// A rectangle: stroked if it has a colour, filled if it has an interior colour.
class VNX_API Square : public Markup {
public:
    explicit Square(SDF::Obj* dict = nullptr) : Markup(dict) {}
    /// In red.
    static Square Create(SDF::SDFDoc& doc, const Rect& pos);

protected:
    void RefreshAppearanceImpl() override;
};

}  // namespace vnx::PDF::Annots
