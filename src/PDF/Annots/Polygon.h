#pragma once

#include "PDF/Annots/PolyLine.h"

namespace vnx::PDF::Annots {

/// A closed chain of straight lines: stroked if it has a colour, filled if it has an interior colour.
class VNX_API Polygon : public PolyLine {
public:
    explicit Polygon(SDF::Obj* dict = nullptr) : PolyLine(dict) {}
    /// In red, with one vertex in the middle.
    static Polygon Create(SDF::SDFDoc& doc, const Rect& pos);

protected:
    void RefreshAppearanceImpl() override;
};

}  // namespace vnx::PDF::Annots
