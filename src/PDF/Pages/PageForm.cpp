#include "PDF/Pages/PageForm.h"

#include "Filters/FlateEncode.h"
#include "PDF/Annot.h"
#include "PDF/Annots/AppearanceFit.h"
#include "PDF/Annots/Visibility.h"
#include "PDF/Utility/Entries.h"
#include "PDF/Writer/ContentOutput.h"
#include "PDF/Writer/PageContents.h"
#include "PDF/Writer/ResourceNamer.h"
#include "SDF/Damage.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

void WritePageContent(const Page& page, ContentOutput& out) {
    Obj* const contents = page.GetContents();
    VNX_CHECK(!contents || contents->IsArray() || contents->IsStream(), "Corrupt page");

    // A form inherits the state of whoever draws it; a page's content expects the default one.
    out.Text("q 0 G 0 g 1 w 1 i 0 j 0 J 10 M [] 0 d\n");
    const auto [text, open_groups] = JoinPageContents(page);
    out.Text(text);
    for (size_t groups = open_groups + 1; groups > 0; --groups)
        out.Text(" Q\n");
}

struct Appearance {
    Obj* stream = nullptr;
    CommonRect rect;
};

/// Where we have to make one, the annotation doesn't keep it: the page is to look as before.
Appearance FindOrMakeAppearance(Annot annot) {
    Appearance found;
    SDF::SurviveDamage(*annot.GetSDFObj(), [&] {  // a broken annotation mustn't cost the page
        Obj& dict = *annot.GetSDFObj();
        const bool is_missing = !Annots::FindAppearanceStream(annot) && annot.CanRefreshAppearance();
        const SDF::ObjPtr rect = dict.GetValue("Rect")->Clone();
        const SDF::ObjPtr appearances = dict.FindObj("AP") ? dict.FindObj("AP")->Clone() : nullptr;
        if (is_missing)
            annot.RefreshAppearance();
        found = {Annots::FindAppearanceStream(annot), annot.GetRect().Normalized()};
        if (is_missing) {
            dict.Put("Rect", rect.get());
            PutOrErase(&dict, "AP", appearances.get());
        }
    });
    return found;
}

void WriteAnnot(Obj* annot, Page::Rotate page_rotation, ContentOutput& out, ResourceNamer& names) {
    if (!StartsWithNumbers(annot->FindArray("Rect"), 4) || Annots::IsNeverShown(Annot(annot)))
        return;
    const auto [appearance, rect] = FindOrMakeAppearance(Annot(annot));
    if (!appearance)
        return;
    const auto fit = Annots::PlaceAppearance(Annot(annot), page_rotation, *appearance, rect);
    if (!fit)
        return;
    Annots::MakeDrawable(*appearance, *fit);
    Annots::AddMissingFonts(Annot(annot), *appearance);
    const Obj* const layer = annot->FindDict("OC");
    if (layer)
        out.Text("/OC ").Name(names.Add(ResourceNamer::e_properties, layer)).Op("BDC");
    out.Text("q ").Matrix(fit->placement).Text("cm ").Name(names.Add(ResourceNamer::e_form, appearance)).Op("Do Q");
    if (layer)
        out.Op("EMC");
}

}  // namespace

Obj* CreateFormFromPage(const Page& page) {
    VNX_CHECK(page.IsValid() && page.GetSDFObj()->GetDoc(), "Corrupt page");
    SDF::SDFDoc& doc = *page.GetSDFObj()->GetDoc();
    const Obj* resources = page.FindInheritedAttribute("Resources");

    ContentOutput out;
    uint32_t next_number = 0;
    ResourceNamer names(doc, resources, next_number);
    names.ShareNumbers();
    WritePageContent(page, out);
    for (size_t i = 0; i < page.GetNumAnnots(); ++i)
        WriteAnnot(page.GetAnnot(i), page.GetRotation(), out, names);

    Obj* form = doc.CreateIndirectStream(out.GetData(), std::make_unique<Filters::FlateEncode>(nullptr));
    form->PutName("Type", "XObject");
    form->PutName("Subtype", "Form");
    const Rect box = page.GetCropBox();
    form->PutRect("BBox", box.x1, box.y1, box.x2, box.y2);
    form->PutMatrix("Matrix", page.GetDefaultMatrix());
    names.MoveInto(IsDict(resources) ? form->Put("Resources", resources) : form->PutDict("Resources"));
    return form;
}

}  // namespace vnx::PDF
