#pragma once

#include "PDF/Annots/Markup.h"

namespace vnx::PDF::Annots {

/// An ellipse: stroked if it has a colour, filled if it has an interior colour.
class VNX_API Circle : public Markup {
public:
    explicit Circle(SDF::Obj* dict = nullptr) : Markup(dict) {}
    /// In red.
    static Circle Create(SDF::SDFDoc& doc, const Rect& pos);

protected:
    void RefreshAppearanceImpl() override;
};

}  // namespace vnx::PDF::Annots
