#include <cmath>

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/NumberText.h"
#include "PDF/Annot.h"
#include "PDF/Annots/DefaultAppearance.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/Page.h"
#include "PDF/Pages/PageTree.h"
#include "PDF/Utility/Entries.h"
#include "PDF/Utility/GivenRect.h"
#include "PDF/Writer/PageContents.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

Rect Scaled(const Rect& rect, double factor) {
    return {rect.x1 * factor, rect.y1 * factor, rect.x2 * factor, rect.y2 * factor};
}

/// By how much the stream in front of the content scales it; 0 when there is none.
double GetContentScale(const Obj& contents) {
    return contents.IsArray() && contents.Size() > 1 ? contents.GetAt(0)->FindNumber(PageTree::e_scale_key) : 0;
}

/// Scaling again replaces the stream in front, which other pages may share.
void ScaleContent(const Page& page, double factor) {
    Obj* streams = MakeOwnContentsArray(page);
    if (GetContentScale(*streams) > 0)
        streams->EraseAt(0);
    const std::string number = Common::DoubleToAscii(factor);
    Obj* prefix = streams->GetDoc()->CreateIndirectStream(Common::AsBytes(number + " 0 0 " + number + " 0 0 cm "));
    prefix->PutNumber(PageTree::e_scale_key, factor);
    streams->PushFront(prefix);
}

void AppendScaled(Obj& array, const Obj* numbers, double factor) {
    for (const Obj* number : ElementsOf(numbers))
        array.PushBackNumber(number->IsNumber() ? number->GetNumber() * factor : 0);
}

/// Scales what is drawn within the annotation's rectangle. Other annotations may share the old arrays.
void ScaleGeometry(Obj& annot, double factor) {
    for (const char* const key : {"QuadPoints", "L", "CL", "Vertices", "RD"})
        if (annot.FindArray(key)) {
            const SDF::ObjPtr numbers = annot.Take(key);
            AppendScaled(*annot.PutArray(key), numbers.get(), factor);
        }
    if (annot.FindArray("InkList")) {
        const SDF::ObjPtr paths = annot.Take("InkList");
        Obj* scaled = annot.PutArray("InkList");
        for (const Obj* path : ElementsOf(paths.get()))
            AppendScaled(*scaled->PushBackArray(), path, factor);
    }
}

/// What the next drawing of the annotation goes by: else a changed text would get letters of the old size.
void ScaleStyle(Obj& annot, double factor) {
    const bool is_widget = annot.FindName("Subtype") == "Widget";
    const Obj* font = is_widget ? acroforms::FindInFieldOrForm(Field(&annot), "DA") : annot.FindString("DA");
    if (const double size = Annots::DefaultAppearance(font).font_size; size > 0)  // 0 fits in any case
        annot.PutString("DA", Annots::WithFontSize(font->GetStringView(), size * factor));

    const bool has_style = annot.FindDict("BS");
    if (!has_style && !annot.FindArray("Border"))
        return;
    Annot::BorderStyle border = Annot(&annot).GetBorderStyle();
    for (double* length : {&border.width, &border.hr, &border.vr})
        *length *= factor;
    for (double& length : border.dash)
        length *= factor;
    Annot(&annot).SetBorderStyle(border, !has_style);
}

}  // namespace

void Page::Scale(double sc) {
    VNX_CHECK(sc > 0 && std::isfinite(sc), "Scale factor must be positive");
    const Obj* contents = GetContents();
    if (!contents)
        return;

    Rect boxes[] = {GetBox(e_media), GetBox(e_crop), GetBox(e_bleed), GetBox(e_trim), GetBox(e_art)};
    for (Rect& box : boxes) {
        box = Scaled(box, sc);
        RequireFinite(box);
    }
    const double before = GetContentScale(*contents);
    const double factor = before > 0 ? before * sc : sc;
    VNX_CHECK(Common::ToNumber(Common::DoubleToAscii(factor)) > 0, "No page can be scaled by so much");

    if (contents->IsStream() || contents->IsArray())
        ScaleContent(*this, factor);
    for (const Box type : {e_media, e_crop, e_bleed, e_trim, e_art})
        SetBox(type, boxes[type]);

    for (size_t i = 0; i < GetNumAnnots(); ++i) {
        Obj* corners = GetAnnot(i)->FindArray("Rect");
        if (!StartsWithNumbers(corners, 4))
            continue;
        const Rect rect = Scaled(Rect(corners), sc);
        GetAnnot(i)->PutRect("Rect", rect.x1, rect.y1, rect.x2, rect.y2);
        ScaleGeometry(*GetAnnot(i), sc);
        ScaleStyle(*GetAnnot(i), sc);
    }
}

}  // namespace vnx::PDF
