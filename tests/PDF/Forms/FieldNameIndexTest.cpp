#include <gtest/gtest.h>

#include "PDF/Forms/FieldNameIndex.h"
#include "PDF/PDFDoc.h"

namespace vnx::PDF {
namespace {

using SDF::Obj;

TEST(FieldNameIndex, FollowsEveryEditOfTheObjects) {
    const struct {
        const char* what;
        void (*edit)(Obj* fields);
        const char *taken, *free;
    } cases[] = {
        {"none",           [](Obj*) {},                                                         "f7", "f100"},
        {"renamed",        [](Obj* fields) { fields->GetAt(7)->FindObj("T")->SetString("x"); }, "x",  "f7"  },
        {"erased",         [](Obj* fields) { fields->EraseAt(7); },                             "f8", "f7"  },
        {"moved back",     [](Obj* fields) { fields->PushBack(fields->TakeAt(7)); },            "f7", "x"   },
        {"without a name", [](Obj* fields) { fields->GetAt(7)->Erase("T"); },                   "f8", "f7"  },
    };
    for (const auto& c : cases) {
        PDFDoc doc;
        for (int i = 0; i < 100; ++i)
            doc.FieldCreate(("f" + std::to_string(i)).c_str(), Field::e_text, "value");
        Obj* fields = doc.GetAcroForm()->FindObj("Fields");
        EXPECT_EQ(FieldNameIndex::GetCandidates(fields, u"f50").size(), 1u);
        EXPECT_TRUE(FieldNameIndex::GetCandidates(fields, u"x").empty());

        c.edit(fields);
        EXPECT_ANY_THROW(doc.FieldCreate(c.taken, Field::e_check)) << c.what;
        EXPECT_NO_THROW(doc.FieldCreate(c.free, Field::e_check)) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
