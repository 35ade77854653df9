#include "PDF/Annots/AppearanceFit.h"

#include "SDF/Obj.h"

namespace vnx::PDF::Annots {

using Common::Matrix2D;

namespace {

/// Counter-clockwise, by `Page::Rotate`.
constexpr Matrix2D e_quarter_turns[] = {
    {1,  0,  0,  1,  0, 0},
    {0,  1,  -1, 0,  0, 0},
    {-1, 0,  0,  -1, 0, 0},
    {0,  -1, 1,  0,  0, 0}
};

Matrix2D Shift(double x, double y) { return {1, 0, 0, 1, x, y}; }

}  // namespace

SDF::Obj* FindAppearanceStream(const Annot& annot) {
    SDF::Obj* appearance = annot.GetAppearance();
    return appearance && appearance->IsStream() ? appearance : nullptr;
}

SDF::Obj* FindBorrowedResources(const SDF::Obj& appearance, const Page& page) {
    return appearance.FindObj("Resources") ? nullptr : page.FindInheritedAttribute("Resources");
}

Matrix2D GetPlacement(const Annot& annot, Page::Rotate page_rotation, const CommonRect& rect) {
    if (!annot.GetFlag(Annot::e_no_rotate))
        return {};
    return Shift(rect.x1, rect.y2) * e_quarter_turns[page_rotation] * Shift(-rect.x1, -rect.y2);
}

CommonRect GetShownRect(const Annot& annot, Page::Rotate page_rotation, const CommonRect& rect) {
    return rect.GetTransformedBBox(GetPlacement(annot, page_rotation, rect));
}

std::optional<AppearanceFit> PlaceAppearance(const Annot& annot, Page::Rotate page_rotation, SDF::Obj& appearance,
                                             const CommonRect& rect) {
    std::optional<AppearanceFit> fit = FitAppearance(appearance, rect);
    if (fit) {
        const Matrix2D placement = GetPlacement(annot, page_rotation, rect);
        fit->placement = placement * fit->placement;
        fit->form_to_page = placement * fit->form_to_page;
    }
    return fit;
}

void MakeDrawable(SDF::Obj& appearance, const AppearanceFit& fit) {
    if (appearance.FindName("Subtype") != "Form")
        appearance.PutName("Subtype", "Form");
    if (!appearance.FindObj("BBox"))
        appearance.PutRect("BBox", fit.bbox.x1, fit.bbox.y1, fit.bbox.x2, fit.bbox.y2);
}

}  // namespace vnx::PDF::Annots
