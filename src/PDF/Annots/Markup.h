#pragma once

#include "PDF/Annot.h"

namespace vnx::PDF::Annots {

/// An annotation that somebody made to comment on a page.
class VNX_API Markup : public Annot {
public:
    explicit Markup(SDF::Obj* dict = nullptr) : Annot(dict) {}

    /// From 0 to 1.
    double GetOpacity() const;
    void SetOpacity(double opacity);
    Date GetCreationDates() const;
    void SetCreationDates(const Date& date);

    /// The part of the rectangle that the content takes. Setting it grows the rectangle where need be.
    Rect GetContentRect() const;
    void SetContentRect(const Rect& content);

protected:
    void ChangeRectImpl(const Rect& new_rect) override;
    void IncludeRectImpl(const Rect& rect) override;
};

}  // namespace vnx::PDF::Annots
