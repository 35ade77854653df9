// Names the fields of a form, sets one of them, and puts a comment on the first page.

#include "CommandLine.h"
#include "PDF/Annots/Text.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 2,
                                "fill [--field NAME] [--value TEXT] [--comment TEXT] [--password P] FORM.pdf OUT.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile(0)));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    if (const std::string name = arguments.Get("--field"); !name.empty()) {
        const PDF::FieldIterator field = doc.FieldFind(UString::FromUtf8(name));
        if (field == doc.FieldEnd())
            throw std::runtime_error("the form has no field " + name);
        field->SetValue(UString::FromUtf8(arguments.Get("--value")));
        field->RefreshAppearance();  // what viewers and printers show
    }
    for (PDF::FieldIterator field = doc.FieldBegin(); field != doc.FieldEnd(); ++field)
        SDF::SurviveDamage(*field->GetSDFObj(), [&] {  // some forms have fields that lack their type
            std::printf("%s: %s\n", field->GetName().ConvertToUtf8().c_str(),
                        field->GetValueAsString().ConvertToUtf8().c_str());
        });

    if (const std::string comment = arguments.Get("--comment"); !comment.empty()) {
        PDF::Page page = doc.GetPage(1);
        const PDF::Rect area = page.GetCropBox();
        auto note = PDF::Annots::Text::Create(doc.GetSDFDoc(),
                                              PDF::Rect(area.x1 + 20, area.y2 - 40, area.x1 + 40, area.y2 - 20),
                                              UString::FromUtf8(comment));
        note.SetTitle("fill");
        note.RefreshAppearance();
        page.AnnotPushBack(note.GetSDFObj());
    }
    doc.Save(UString::FromUtf8(arguments.GetFile(1)), SDF::SDFDoc::e_incremental);
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
