#pragma once

#include <string_view>

#include "PDF/Annots/CharacterizedAnnot.h"
#include "PDF/Field.h"

namespace vnx::PDF::Annots {

/// The annotation that shows a form field on a page.
class VNX_API Widget : public CharacterizedAnnot {
public:
    /// How it looks while it is pressed. Callers store these values: never renumber them.
    enum HighlightingMode : int { e_none, e_invert, e_outline, e_push, e_toggle };

    explicit Widget(SDF::Obj* dict = nullptr) : CharacterizedAnnot(dict) {}
    /// The field's first widget shares its dictionary. It is as yet on no page, and has no flags: it isn't printed.
    static Widget Create(SDF::SDFDoc& doc, const Rect& pos, const Field& field);

    Field GetField() const;

    HighlightingMode GetHighlightingMode() const;
    void SetHighlightingMode(HighlightingMode mode);
    /// The widget's own, not one that it inherits.
    UString GetDefaultAppearance() const;
    /// A widget that belongs to no field has none, and takes none.
    UString GetTooltip() const;
    void SetTooltip(std::string_view bytes);

protected:
    void PrepareRefreshImpl() override { m_active_state_only = true; }
    void RefreshAppearanceImpl() override;

private:
    bool m_active_state_only = false;
};

}  // namespace vnx::PDF::Annots
