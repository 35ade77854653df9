#pragma once

#include "PDF/Annots/Markup.h"
#include "PDF/QuadPoint.h"

namespace vnx::PDF::Annots {

/// Marks content that is to be removed, and says what shall stand in its place. The content is still in the file, and
/// nothing here removes it by itself: give the places to a `Redactor`.
class VNX_API Redaction : public Markup {
public:
    /// The alignment of the overlay text. Callers store these values: never renumber them.
    enum QuadForm : int { e_LeftJustified, e_Centered, e_RightJustified, e_None };

    explicit Redaction(SDF::Obj* dict = nullptr) : Markup(dict) {}
    static Redaction Create(SDF::SDFDoc& doc, const Rect& pos);

    /// The marked areas as stored; without any, the rectangle. They don't grow the rectangle, nor move with it.
    int GetQuadPointCount() const;
    QuadPoint GetQuadPoint(int index) const;
    void SetQuadPoint(int index, const QuadPoint& quad);

    /// The form to be shown afterwards.
    SDF::Obj* GetAppFormXO() const;
    void SetAppFormXO(SDF::Obj* form);
    UString GetOverlayText() const;
    void SetOverlayText(const UString& text);
    /// Whether the text is repeated until it fills the area.
    bool GetUseRepeat() const;
    void SetUseRepeat(bool repeat = false);
    /// The operators that choose its font and colour.
    UString GetOverlayTextAppearance() const;
    void SetOverlayTextAppearance(const UString& appearance);
    /// Stored as a name; the standard's numbers are read too.
    QuadForm GetQuadForm() const;
    void SetQuadForm(QuadForm form = e_LeftJustified);

protected:
    void RefreshAppearanceImpl() override;
};

}  // namespace vnx::PDF::Annots
