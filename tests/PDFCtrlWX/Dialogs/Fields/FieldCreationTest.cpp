/*
 * Tests the helpers for making and removing form fields: finding an unused name, taking a field
 * out of the arrays that list it, and copying a widget's look. The form from MakeForm has a loop,
 * as 6 lists 7 and 7 lists 6, so a search through the kids must not follow it forever.
 */
#include "PDFCtrlWX/Dialogs/Fields/FieldCreation.h"
#include "SDF/Describe.h"
#include "Support/Annotated.h"

namespace vnx::PDF {
namespace {

using namespace Test;

/// Object 6 is a field with the kid 7, which names itself as its own kid.
std::unique_ptr<PDFDoc> MakeForm() {
    std::vector<std::string> objects = OnePage("", "",
                                               {"/FT /Tx /T (TextField_1)", "/FT /Tx /T (TextField_3) /Kids [7 0 R]",
                                                "/Subtype /Widget /Parent 6 0 R /Kids [6 0 R]"});
    objects[0] += " /AcroForm <</Fields [6 0 R 5 0 R]>>";
    return MakeDoc(objects);
}

TEST(FieldCreation, FindsAFreeName) {
    const auto doc = MakeForm();
    // The numbers 1 and 3 are taken, so the gap is filled.
    EXPECT_EQ(MakeUniqueFieldName(*doc, Field::e_text), UString("TextField_2"));
    EXPECT_EQ(MakeUniqueFieldName(*doc, Field::e_choice), UString("Choice_1"));
}

TEST(FieldCreation, RemovesAFieldWhereverItIsListed) {
    const struct {
        // Object 5 is listed at the top, 7 only among the kids of 6, and 4 nowhere, which must
        // change nothing.
        int removed;
        const char *fields, *kids;
    } cases[] = {
        {5, "[6R]",    "[7R]"},
        {7, "[6R 5R]", "[]"  },
        {4, "[6R 5R]", "[7R]"},
    };
    for (const auto& c : cases) {
        const auto doc = MakeForm();
        SDF::Obj* const fields = doc->GetAcroForm()->FindObj("Fields");
        RemoveFromFieldArray(fields, doc->GetSDFDoc().GetObj(c.removed));
        EXPECT_EQ(Describe(*fields), c.fields) << c.removed;
        EXPECT_EQ(Describe(*doc->GetSDFDoc().GetObj(6)->FindObj("Kids")), c.kids) << c.removed;
    }
}

TEST(FieldCreation, CopiesTheLookOfAnotherDocument) {
    const Annotated<> pattern("/Subtype /Widget /MK <</BC [1 0 0]>> /T (name)"), widget("/Subtype /Widget /H /P");
    ApplyDefaultWidgetSettings(widget.annot, pattern.annot);
    EXPECT_EQ(widget.Entry("MK"), pattern.Entry("MK"));
    EXPECT_EQ(widget.Entry("H"), "/P");
    // The name must not be copied along with the look; "none" stands for a missing entry.
    EXPECT_EQ(widget.Entry("T"), "none");
}

}  // namespace
}  // namespace vnx::PDF
