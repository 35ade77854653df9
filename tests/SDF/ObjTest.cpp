/*
 * Tests objects from single names and dictionaries up to whole graphs of references. Some are
 * loose, made in an ObjSet or on the stack, and others belong to a document, where a change must
 * mark the indirect object around it. The later tests compare, collect and visit objects that lead
 * back to themselves, so that each walk has to notice what it has already met.
 */
#include "Common/Matrix2D.h"
#include "SDF/Describe.h"
#include "SDF/Dict.h"
#include "SDF/DocImpl.h"
#include "SDF/Obj.h"
#include "SDF/ObjEquality.h"
#include "SDF/ObjGraph.h"
#include "SDF/ObjSet.h"
#include "SDF/ObjVisitor.h"
#include "SDF/PredefinedNameTable.h"
#include "Support/Expect.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace Test;

TEST(Obj, NamesTheOperationThatDoesNotApply) {
    ObjSet set;
    Obj* name = set.CreateName("A");
    EXPECT_FAILS(name->GetNumber(), "GetNumber() can't be invoked on Obj of this type.");
    EXPECT_FAILS(name->FindObj("A"), "FindObj() can't");
    EXPECT_FAILS(name->GetObjNum(), "GetObjNum() can't");
    EXPECT_FAILS(set.CreateDict()->Get("Key"), "does not contain required key: Key");
    EXPECT_FAILS(set.CreateArray()->GetAt(0), "Index is out of range");
    // A default answers for the wrong type too, where FindObj throws.
    EXPECT_EQ(name->FindNumber("A", 7), 7);
    EXPECT_EQ(name->Size(), 1u);
}

TEST(Name, SharesEveryPredefinedText) {
    // GetName() and data() are compared as pointers, so equal text in another place would fail.
    for (const std::string_view text : PredefinedNameTable)
        EXPECT_EQ(Name(std::string(text)).GetName(), text.data());
    EXPECT_FALSE(Name::FindPredefined("Typex"));
    EXPECT_EQ(Name(GetNameId("Page Element")).GetText(), "Page Element");

    Name name("NotPredefined");
    name.SetName(name.GetText().substr(3));
    EXPECT_STREQ(name.GetName(), "Predefined");
}

TEST(Dict, KeepsKeysInByteOrderAndIteratorsOnTheirEntry) {
    Dict dict;
    dict.PutNumber("FontFile2", 1);
    const DictIterator pos = dict.Find("FontFile2");
    // These keys sort both before and after "FontFile2", so its entry has to move while `pos`
    // stays on it.
    for (const char* key : {"\xE9", "a", "FontFile3", "FontFile", "AA", "A"})
        dict.PutNumber(key, 0);
    dict.Erase("AA");
    EXPECT_EQ(Describe(dict), "<</A 0/FontFile 0/FontFile2 1/FontFile3 0/a 0/\xE9 0>>");
    EXPECT_EQ(pos.Value()->GetNumber(), 1);

    // "a" belongs to another entry, so the renaming is refused with an end iterator, and `pos`
    // remains good for the next call.
    EXPECT_FALSE(dict.Rename(pos, "a").HasNext());
    EXPECT_EQ(dict.Rename(pos, "B").Value()->GetNumber(), 1);
    EXPECT_FALSE(dict.FindObj("FontFile2"));
}

TEST(Dict, CountsNullFreeAndDamagedValuesAsMissing) {
    const auto doc =
        MakeSDFDoc({"/Direct null /Null 2 0 R /Freed 3 0 R /Damaged 4 0 R /Beyond 99 0 R", "null", "1", "]"});
    doc->GetImpl().FreeObj(doc->GetObj(3));
    // FindObj answers with a null pointer for these, and GetValue with a null object. Only using
    // the freed or damaged object directly, as below, throws.
    for (const char* key : {"Direct", "Null", "Freed", "Damaged", "Beyond"}) {
        EXPECT_FALSE(doc->GetRoot()->FindObj(key)) << key;
        EXPECT_TRUE(doc->GetRoot()->GetValue(key)->IsNull()) << key;
    }
    EXPECT_FAILS(doc->GetObj(3)->GetNumber(), "Attempt to load a free object");
    EXPECT_FAILS(doc->GetObj(4)->Resolve(), "expects a single argument");
}

TEST(Obj, EveryChangeMarksTheIndirectObjectItLiesIn) {
    // Each change starts at the root and touches something at a different depth. Two of them are
    // delicate: one puts the array into itself, and one replaces the array by its own element,
    // which must outlive the array until it is in place.
    void (*const changes[])(Obj&) = {
        [](Obj& root) { root.FindObj("A")->GetAt(0)->SetNumber(2); },
        [](Obj& root) { root.FindObj("A")->GetAt(1)->FindObj("S")->SetString(u"\u20AC\u0416"); },
        [](Obj& root) { root.FindObj("A")->GetAt(1)->PutMatrix("M", {}); },
        [](Obj& root) { root.FindObj("A")->EraseAt(0); },
        [](Obj& root) { root.FindObj("A")->Replace(1, root.FindObj("A")); },
        [](Obj& root) { root.Put("A", root.FindObj("A")->GetAt(1)); },
        [](Obj& root) { root.Take("A"); },
        [](Obj& root) { root.Rename("A", "B"); },
    };
    for (const auto change : changes) {
        const auto doc = MakeSDFDoc({"/A [1 <</S (s)>> 2 0 R]", "2"});
        Obj& root = *doc->GetRoot();
        // None of these three calls changes anything: the value is already there, the key is
        // missing, and index 3 is just past the array's three elements.
        root.Put("A", root.FindObj("A"));
        root.Erase("Missing");
        root.FindObj("A")->EraseAt(3);
        EXPECT_FALSE(doc->IsModified());

        change(root);
        EXPECT_TRUE(root.IsModified());
        // The array merely refers to object 2, so the mark must stop at object 1.
        EXPECT_FALSE(doc->GetObj(2)->IsModified());
    }
}

TEST(Obj, RefusesReferencesOfAnotherDocumentAtAnyDepth) {
    SDFDoc doc, other;
    Obj* dict = doc.CreateIndirectDict();
    Dict loose;
    // The foreign reference lies two levels down, so a check of the outermost object alone would
    // miss it.
    loose.PutArray("A")->PushBack(other.CreateIndirectNull());

    EXPECT_FAILS(dict->Put("K", other.CreateIndirectNull()), "Objects cannot belong to different documents");
    EXPECT_FAILS(dict->Put("K", loose), "Objects cannot belong to different documents");
    EXPECT_FAILS(doc.GetImpl().AddObj(loose.Clone()), "The object belongs to a different document");
    // A refused Put must leave no entry behind.
    EXPECT_EQ(dict->Size(), 0u);
}

TEST(Obj, ComparesValuesThroughCirclesAndStreams) {
    const auto doc = MakeSDFDoc({"/Self 1 0 R /V [1 (a)]", "/Self 2 0 R /V [1 (a)]", "/Self 3 0 R /V [1 (b)]",
                                 Stream("", "abc"), Stream("", "abc"), Stream("", "abd")});
    const auto is_equal = [&](int a, int b) { return doc->GetObj(a)->IsEqualValue(doc->GetObj(b)); };
    EXPECT_TRUE(is_equal(1, 2));
    EXPECT_FALSE(is_equal(1, 3));
    EXPECT_TRUE(is_equal(4, 5));
    EXPECT_FALSE(is_equal(4, 6));

    // Each object of one ring meets each of the other, but they aren't compared in pairs.
    const auto make_ring = [](SDFDoc& rings, int size) {
        Obj* const first = rings.CreateIndirectArray();
        Obj* last = first;
        for (int i = 1; i < size; ++i)
            last = last->PushBack(rings.CreateIndirectArray());
        last->PushBack(first);
        return first;
    };
    SDFDoc rings;
    // 499 and 503 have no common divisor, so walking both rings in step would go through 499 * 503
    // = 250,997 pairs before it came round. The budget covers little more than the 1002 objects.
    uint64_t budget = 2000;
    EXPECT_TRUE(HaveEqualValue(*make_ring(rings, 499), *make_ring(rings, 503), budget, nullptr));

    Obj* record = doc->GetObj(1);
    // IsEqual asks whether both are the same object, however it was reached, so an equal value
    // isn't enough.
    EXPECT_FALSE(record->IsEqual(doc->GetObj(2)));
    EXPECT_TRUE(record->Resolve()->IsEqual(record));
    EXPECT_EQ(Identity(record->Resolve()), record);
    EXPECT_EQ(Identity(record->FindObj("V")), record->FindObj("V"));
}

TEST(ObjGraph, WalksCirclesAndLongChains) {
    SDFDoc doc;
    Obj* const first = doc.CreateIndirectDict();
    Obj* last = first;
    for (int i = 0; i < 50'000; ++i)
        last = last->Put("Next", doc.CreateIndirectDict());
    last->Put("Next", first);
    // The first object and the 50,000 after it are each found once, although the last leads back
    // to the first.
    EXPECT_EQ(CollectReachable(*first).size(), 50'001u);

    ContainerVisitor visitor;
    // The visitor follows references by nesting, so the long chain exceeds its limit. Once the
    // ring is cut to two objects, the circle itself is no obstacle.
    EXPECT_FAILS(first->Accept(visitor), "Exceeds maximum nesting level");
    first->FindObj("Next")->Put("Next", first);
    EXPECT_NO_THROW(first->Accept(visitor));
}

TEST(DirtCleaner, LeavesAloneWhatOthersUse) {
    SDFDoc doc;
    Obj* unused = doc.CreateIndirectArray();
    Obj* own = unused->PushBack(doc.CreateIndirectNumber(1));
    Obj* shared = unused->PushBack(doc.GetTrailer()->Put("Shared", doc.CreateIndirectNumber(2)));

    // The trailer also refers to `shared`, so it keeps its mark, while `own` is reached through
    // the cleaned array alone.
    DirtCleaner().Clean(*unused);
    EXPECT_FALSE(unused->IsModified() || own->IsModified());
    EXPECT_TRUE(shared->IsModified());
}

}  // namespace
}  // namespace vnx::SDF
