#include <gtest/gtest.h>

#include "Common/HostException.h"
#include "PDF/Forms/FieldNameIndex.h"
#include "PDF/PDFDoc.h"
#include "Support/FailingInput.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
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

/// What FieldFind answers, without any index.
const Obj* FindByWalking(const PDFDoc& doc, const UString& name) {
    for (FieldIterator field = doc.FieldBegin(); field != doc.FieldEnd(); ++field)
        if (field->GetName() == name)
            return field->GetSDFObj();
    return nullptr;
}

TEST(FieldNameIndex, FindsTheFirstLeafOfAName) {
    const struct {
        const char* what;
        void (*edit)(Obj* fields);
    } edits[] = {
        {"nothing",                 [](Obj*) {}                                                       },
        {"two of a name",           [](Obj* fields) { fields->GetAt(70)->PutString("T", "f7"); }      },
        {"the second comes first",  [](Obj* fields) { fields->PushFront(fields->TakeAt(70)); }        },
        {"one less before them",    [](Obj* fields) { fields->EraseAt(2); }                           },
        {"one goes to the end",     [](Obj* fields) { fields->PushBack(fields->TakeAt(20)); }         },
        {"several names in one",    [](Obj* fields) { fields->GetAt(10)->PutString("T", "tree.b.c"); }},
        {"a tree without its name", [](Obj* fields) { fields->GetAt(1)->Erase("T"); }                 },
        {"a field without a name",  [](Obj* fields) { fields->GetAt(12)->Erase("T"); }                },
    };
    PDFDoc doc;
    for (int i = 0; i < 80; ++i) {
        const std::string number = std::to_string(i);
        doc.FieldCreate(("tree.b.x" + number).c_str(), Field::e_text);
        doc.FieldCreate(("f" + number).c_str(), Field::e_text);
        doc.FieldCreate("twins", Field::e_text);
    }
    for (const auto& [what, edit] : edits) {
        edit(doc.GetAcroForm()->FindObj("Fields"));
        std::vector<UString> names{"", "f", "f100", "tree", "tree.b", "tree.b.c", "tree.b.x", ".", "f1."};
        doc.GetFieldNames(names);
        for (const UString& name : names)
            ASSERT_EQ(doc.FieldFind(name)->GetSDFObj(), FindByWalking(doc, name)) << what << ": " << name;
    }
    FieldIterator field = doc.FieldFind("b.x7");
    EXPECT_EQ((++field)->GetName(), u"b.x8");
}

TEST(FieldNameIndex, KeepsUpWithManyRenamedFields) {
    constexpr int e_count = 600;
    PDFDoc doc;
    for (int i = 0; i < e_count; ++i)
        doc.FieldCreate(("old" + std::to_string(i)).c_str(), Field::e_text);
    for (int i = 0; i < e_count; ++i) {
        Field field = *doc.FieldFind(("old" + std::to_string(i * 7 % e_count)).c_str());
        field.Rename(("new" + std::to_string(i)).c_str());
        ASSERT_EQ(doc.FieldFind(field.GetName())->GetSDFObj(), field.GetSDFObj()) << i;
    }
    EXPECT_EQ(doc.GetAcroForm()->FindObj("Fields")->Size(), e_count);
}

/// The bytes of a form with the fields "f0" to "f39", and then those of the given names.
std::string MakeForm(const std::vector<std::string>& names) {
    std::vector<std::string> objects = {"/Pages 2 0 R /AcroForm <</Fields [", "/Type /Pages /Kids []"};
    for (size_t i = 0; i < 40 + names.size(); ++i) {
        objects[0] += std::to_string(objects.size() + 1) + " 0 R ";
        objects.push_back("/FT /Tx /T (" + (i < 40 ? "f" + std::to_string(i) : names[i - 40]) + ")");
    }
    objects[0] += "]>>";
    return MakeFile(objects);
}

TEST(FieldNameIndex, KnowsFieldsWithDotsInTheirNames) {
    const std::vector<std::string> names = {"Tel.", "Tel", ".", "", ".a", "a.b", "a.", "a..b"};
    for (size_t i = 0; i < names.size(); ++i) {
        PDFDoc doc(AsBytes(MakeForm(names)));
        Field field(doc.GetAcroForm()->FindObj("Fields")->GetAt(40 + i));
        field.Rename("phone");
        EXPECT_EQ(field.GetName(), u"phone") << names[i];
        EXPECT_EQ(doc.FieldFind("phone")->GetSDFObj(), field.GetSDFObj()) << names[i];
    }
}

TEST(FieldNameIndex, IsCompleteOnceTheFileCanBeReadAgain) {
    const std::string file = MakeForm({});
    for (int reads = 0, left = -1; left < 0; ++reads) {
        left = INT_MAX;
        PDFDoc doc(std::make_unique<FailingInput>(file, left));
        Obj* fields = doc.GetAcroForm()->FindObj("Fields");
        left = reads;
        try {
            FieldNameIndex::GetCandidates(fields, u"f39");
        } catch (const Common::HostException&) {
        }
        for (const auto* name : {u"f0", u"f20", u"f39"})
            ASSERT_EQ(FieldNameIndex::GetCandidates(fields, name).size(), 1) << reads;
    }
}

TEST(FieldNameIndex, GoesByTheParentsWhereTheyContradictTheKids) {
    PDFDoc doc;
    doc.FieldCreate("a.b", Field::e_text).GetSDFObj()->Erase("Parent");
    EXPECT_EQ(doc.FieldFind("a.b"), doc.FieldEnd());
    EXPECT_NE(doc.FieldFind("b"), doc.FieldEnd());
}

}  // namespace
}  // namespace vnx::PDF
