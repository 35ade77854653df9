#pragma once

#include "PDF/Annots/Markup.h"
#include "PDF/QuadPoint.h"

namespace vnx::PDF {
class ElementBuilder;
}

namespace vnx::PDF::Annots {

/// Marks runs of text, each given as a quadrilateral. One that has none marks its rectangle. A highlight is made with
/// one, and others get theirs when they are drawn or saved: from then on, `SetRect` doesn't move the mark any more, but
/// `Resize` does.
/// Other programs draw it in their own way until `RefreshAppearance` has: call it after `Create` and the last change.
class VNX_API TextMarkup : public Markup {
public:
    explicit TextMarkup(SDF::Obj* dict = nullptr) : Markup(dict) {}

    /// 1 for a new annotation: its rectangle counts until the first is set, at index 0.
    int GetQuadPointCount() const;
    /// As a polygon that begins with the bottom edge, also where the file has the points crossed.
    QuadPoint GetQuadPoint(int index) const;
    /// Grows the rectangle over it.
    void SetQuadPoint(int index, const QuadPoint& quad);

protected:
    enum Stroke { e_within_rect, e_grows_rect };

    void PrepareRefreshImpl() override;
    void ChangeRectImpl(const Rect& new_rect) override;
    /// An appearance of one stroked path for each quadrilateral.
    void StrokeEachQuad(void (*trace)(ElementBuilder&, const QuadPoint&), Stroke stroke);
};

/// Before a save: gives new or changed marks on pages that lack an appearance what other programs draw them from, a
/// quadrilateral and a colour. Without one, highlights cover the text in black, and some programs leave out lines.
void CompleteNewTextMarkup(SDF::SDFDoc& doc);

/// Turns upper left, upper right, lower left, lower right, as many programs write it, into a polygon.
VNX_API void NormalizeQuadOrder(QuadPoint& quad);

class VNX_API Highlight : public TextMarkup {
public:
    explicit Highlight(SDF::Obj* dict = nullptr) : TextMarkup(dict) {}
    static Highlight Create(SDF::SDFDoc& doc, const Rect& pos);

protected:
    void RefreshAppearanceImpl() override;
};

class VNX_API Underline : public TextMarkup {
public:
    explicit Underline(SDF::Obj* dict = nullptr) : TextMarkup(dict) {}
    /// In red.
    static Underline Create(SDF::SDFDoc& doc, const Rect& pos);

protected:
    void RefreshAppearanceImpl() override;
};

class VNX_API StrikeOut : public TextMarkup {
public:
    explicit StrikeOut(SDF::Obj* dict = nullptr) : TextMarkup(dict) {}
    static StrikeOut Create(SDF::SDFDoc& doc, const Rect& pos);

protected:
    void RefreshAppearanceImpl() override;
};

class VNX_API Squiggly : public TextMarkup {
public:
    explicit Squiggly(SDF::Obj* dict = nullptr) : TextMarkup(dict) {}
    static Squiggly Create(SDF::SDFDoc& doc, const Rect& pos);

protected:
    void RefreshAppearanceImpl() override;
};

}  // namespace vnx::PDF::Annots
