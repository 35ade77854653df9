#pragma once

#include "PDF/Action.h"
#include "PDF/Annot.h"
#include "PDF/QuadPoint.h"

namespace vnx::PDF::Annots {

/// An area of a page that leads somewhere or runs an action.
class VNX_API Link : public Annot {
public:
    /// How it looks while it is pressed. Callers store these values: never renumber them.
    enum HighlightingMode : int { e_none, e_invert, e_outline, e_push };

    explicit Link(SDF::Obj* dict = nullptr) : Annot(dict) {}
    static Link Create(SDF::SDFDoc& doc, const Rect& pos);
    static Link Create(SDF::SDFDoc& doc, const Rect& pos, const Action& action);

    /// A bare destination counts as an action, here and below.
    Action GetAction() const;
    void SetAction(const Action& action);
    void RemoveAction();

    HighlightingMode GetHighlightingMode() const;
    void SetHighlightingMode(HighlightingMode mode);

    /// The outlines of the area. A link that has none has one: its rectangle, along the middle of the border.
    int GetQuadPointCount() const;
    QuadPoint GetQuadPoint(int index) const;
    void SetQuadPoint(int index, const QuadPoint& quad);

protected:
    void RefreshAppearanceImpl() override;
    void ChangeRectImpl(const Rect& new_rect) override;
};

}  // namespace vnx::PDF::Annots
