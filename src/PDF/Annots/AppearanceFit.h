#pragma once

#include <optional>

#include "PDF/Annot.h"
#include "PDF/FormXObj.h"
#include "PDF/Page.h"
#include "PDF/Rect.h"

namespace vnx::PDF::Annots {

/// How an appearance stream fills the rectangle of its annotation.
struct AppearanceFit {
    CommonRect bbox;                ///< in form space, normalised
    Common::Matrix2D placement;     ///< for `cm` before `Do`, which applies the form's own matrix
    Common::Matrix2D form_to_page;  ///< the form's own matrix is in it
};

/// None for an appearance without an area. `rect` must be normalised.
inline std::optional<AppearanceFit> FitAppearance(SDF::Obj& appearance, const CommonRect& rect) {
    const FormXObj form(&appearance);
    CommonRect bbox;
    bbox = form.GetBBox(bbox) ? bbox.Normalized() : rect;
    const CommonRect extent = bbox.GetTransformedBBox(form.GetMatrix());
    if (extent.Width() == 0 || extent.Height() == 0)
        return {};
    Common::Matrix2D fit(rect.Width() / extent.Width(), 0, 0, rect.Height() / extent.Height(), rect.x1, rect.y1);
    fit.Concat(1, 0, 0, 1, -extent.x1, -extent.y1);
    return AppearanceFit{bbox, fit, fit * form.GetMatrix()};
}

/// The normal appearance. Null where something else than a stream stands in its place.
SDF::Obj* FindAppearanceStream(const Annot& annot);

/// Appearances without resources of their own use those of the page. Null for the others.
SDF::Obj* FindBorrowedResources(const SDF::Obj& appearance, const Page& page);

/// Where on a turned page the annotation's rectangle comes to lie: one that must stay upright hangs from its upper left
/// corner.
Common::Matrix2D GetPlacement(const Annot& annot, Page::Rotate page_rotation, const CommonRect& rect);
/// The rectangle there.
VNX_API CommonRect GetShownRect(const Annot& annot, Page::Rotate page_rotation, const CommonRect& rect);
inline CommonRect GetShownRect(const Annot& annot, Page::Rotate page_rotation) {
    return GetShownRect(annot, page_rotation, annot.GetRect());
}

/// `FitAppearance`, and where that comes to lie.
std::optional<AppearanceFit> PlaceAppearance(const Annot& annot, Page::Rotate page_rotation, SDF::Obj& appearance,
                                             const CommonRect& rect);

/// Adds what only content asks for that draws the appearance: without it, other programs leave it out.
void MakeDrawable(SDF::Obj& appearance, const AppearanceFit& fit);
/// For answers of browsers, which write them in fonts that the form names and lacks. We draw these in Helvetica, and
/// others not at all, or in a font of the page that happens to have the name.
void AddMissingFonts(const Annot& annot, SDF::Obj& appearance);

}  // namespace vnx::PDF::Annots
