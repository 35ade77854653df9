/*
 * Grows number and name trees with Put, or starts from trees written out as file text, and
 * compares what lookup, iteration and the nodes themselves then show. CheckNode walks a number
 * tree from its root and holds each node's limits against its content. The later tests use trees
 * with unsorted, empty, circular or mistyped nodes, where lookups must still answer and a Put may
 * be refused.
 */
#include "SDF/Describe.h"
#include "SDF/NameTree.h"
#include "SDF/Number.h"
#include "SDF/NumberTree.h"
#include "Support/Expect.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using Test::Describe;
using Test::MakeSDFDoc;

/// The least and the greatest key below a node, which its limits must name.
std::pair<double, double> CheckNode(const Obj& node, bool is_root) {
    std::pair<double, double> range;
    const Obj* kids = node.FindObj("Kids");
    const std::span<Obj* const> elements = (kids ? kids : node.GetValue("Nums"))->Elements();
    // This allows a leaf 20 pairs, as a key and its value are two elements, and an inner node 40
    // kids.
    EXPECT_LE(elements.size(), 40u);
    if (kids) {
        // Each kid is checked before its limits are used below. Whether the kids are in order
        // among themselves shows only when the tree is iterated.
        for (const Obj* kid : elements)
            range.second = CheckNode(*kid, false).second;
        range.first = elements.front()->GetValue("Limits")->GetAt(0)->GetNumber();
    } else {
        // Keys and values alternate, so the last key is the last element but one. The leaf must
        // not be empty.
        range = {elements.front()->GetNumber(), elements[elements.size() - 2]->GetNumber()};
    }
    const Obj* limits = node.FindObj("Limits");
    EXPECT_EQ(limits == nullptr, is_root);
    if (limits) {
        EXPECT_EQ(std::pair(limits->GetAt(0)->GetNumber(), limits->GetAt(1)->GetNumber()), range);
    }
    return range;
}

TEST(NumberTree, StaysOrderedAndBalancedAsItGrows) {
    constexpr int e_count = 15'013;  // a prime, and enough for four levels
    // As the count is prime, each step meets every key once: 1 goes upwards, e_count - 1 gives 0,
    // 15012, 15011 and so on downwards, and 7919 scatters them as 0, 7919, 825.
    for (const int step : {1, e_count - 1, 7919}) {
        SDFDoc doc;
        NumberTree tree(doc.CreateIndirectDict());
        for (int i = 0; i < e_count; ++i)
            tree.Put(i * step % e_count, std::make_unique<Number>(i * step % e_count));
        CheckNode(*tree.GetSDFObj(), true);

        int expected = 0;
        for (NumberTreeIterator pos = tree.Begin(); pos != tree.End(); pos.Increment(), ++expected)
            ASSERT_TRUE(pos.Key()->GetInt() == expected && pos.Value()->GetInt() == expected);
        EXPECT_EQ(expected, e_count);
        EXPECT_EQ(tree.GetValue(9999)->GetInt(), 9999);
        EXPECT_FALSE(tree.GetValue(e_count));
    }
}

TEST(NumberTree, DividesALeafOfAnySize) {
    std::string pairs;
    // The keys are the even numbers 0 to 9998, so 4999 falls into the middle of one leaf with
    // 10,000 elements. A single Put must divide it into nodes that satisfy CheckNode.
    for (int i = 0; i < 5000; ++i)
        pairs += std::to_string(2 * i) + " 0 ";
    const auto doc = MakeSDFDoc({"", "/Nums [" + pairs + "]"});
    NumberTree tree(doc->GetObj(2));
    tree.Put(4999, std::make_unique<Number>(1));
    CheckNode(*tree.GetSDFObj(), true);
    int count = 0, last = -1;
    // `last` starts below the least key, and a repeated key would fail as well as one out of
    // order.
    for (NumberTreeIterator pos = tree.Begin(); pos != tree.End(); pos.Increment(), ++count)
        ASSERT_LT(std::exchange(last, pos.Key()->GetInt()), pos.Key()->GetInt());
    EXPECT_EQ(count, 5001);
    EXPECT_EQ(tree.GetValue(4999)->GetInt(), 1);
}

TEST(NameTree, PutsReplacesAndErases) {
    SDFDoc doc;
    EXPECT_FALSE(NameTree::Find(doc, "Dests").IsValid());
    NameTree tree = NameTree::Create(doc, "Dests");
    int value = 0;
    // The values count up with the calls, so "b" gets 1 and then 6, which shows that the second
    // Put replaced the first. \xE9 sorts last because bytes compare as unsigned.
    for (const char* key : {"b", "\xE9", "ab", "a", "", "b"})
        tree.Put(key, std::make_unique<Number>(++value));
    tree.Erase("ab");
    tree.Erase("missing");
    EXPECT_EQ(Describe(*NameTree::Find(doc, "Dests").GetSDFObj()), "<</Names [() 5 (a) 4 (b) 6 (\xE9) 2]>>");
    EXPECT_FAILS(tree.End().Key(), "Dereferencing NULL NameTreeIterator");
}

TEST(NameTree, FindsKeysInLeavesThatAreNotSorted) {
    // The number 5 in the place of a key is passed over, and the null of the first (a) doesn't
    // hide the 3 of the second.
    const auto doc = MakeSDFDoc({"/Names <</Dests 2 0 R>>", "/Names [(d) 1 5 0 (a) null (c) 2 (a) 3 (b) 4]"});
    const NameTree tree = NameTree::Find(*doc, "Dests");
    for (const auto& [key, value] : {
             std::pair("d", 1), {"c", 2},
               {"a", 3},
               {"b", 4}
    })
        EXPECT_EQ(tree.GetValue(key)->GetInt(), value) << key;
    EXPECT_FALSE(tree.GetValue("e"));
}

TEST(NameTree, PutsKeysWhereTheFileNamesNoLimits) {
    // The kids are an empty leaf, then the node above (e), then the leaf with (a) and (c), so they
    // are out of order. Object 9 doesn't exist.
    const auto doc = MakeSDFDoc({"/Names <</Dests 2 0 R>>", "/Kids [6 0 R 4 0 R 3 0 R]", "/Names [(a) 1 (c) 3]",
                                 "/Kids [5 0 R 9 0 R]", "/Names [(e) 5]", "/Names []"});
    NameTree tree = NameTree::Create(*doc, "Dests");
    for (const int key : {'b', 'd', 'f'})
        tree.Put(std::string(1, static_cast<char>(key)), std::make_unique<Number>(key - 'a' + 1));
    std::string keys;
    for (NameTreeIterator pos = tree.Begin(); pos.HasNext(); ++pos)
        keys += pos.Key()->GetStringView();
    EXPECT_EQ(keys, "abcdef");
    // (b) fits between the keys of object 3, while (d) and (f) join (e) in object 5. Both leaves
    // have gained the limits that they lacked.
    EXPECT_EQ(Describe(*doc->GetObj(3)->GetValue("Limits")), "[(a) (c)]");
    EXPECT_EQ(Describe(*doc->GetObj(5)->GetValue("Limits")), "[(d) (f)]");
}

TEST(NameTree, RefusesNamesAmongNumbers) {
    const auto doc = MakeSDFDoc({"/Names <</Dests 2 0 R>>", "/Kids [3 0 R 4 0 R]", "/Names [1 1]", "/Names [2 2]"});
    EXPECT_FAILS(NameTree::Create(*doc, "Dests").Put("x", doc->GetRoot()), "NameTreeIterator is corrupt");
}

TEST(NameTree, SurvivesCirclesAndEmptyLeaves) {
    // The root lists itself as its third kid, and the limits of the empty leaf name a key that it
    // doesn't hold.
    const auto doc = MakeSDFDoc({"/Names <</Dests 2 0 R>>", "/Kids [3 0 R 4 0 R 2 0 R] /Limits [(a) (z)]",
                                 "/Names [] /Limits [(a) (a)]", "/Names [(k) 1 (n) null] /Limits [(k) (n)]"});
    NameTree tree = NameTree::Create(*doc, "Dests");
    // A root that has kids must not be given names of its own.
    EXPECT_FALSE(tree.GetSDFObj()->FindObj("Names"));
    int count = 0;
    for (NameTreeIterator pos = tree.Begin(); pos.HasNext(); ++pos)
        ++count;
    // The iterator counts (n) although its value is null, whereas GetValue treats it as missing.
    EXPECT_EQ(count, 2);
    EXPECT_FALSE(tree.GetValue("n") || tree.GetValue("x"));
    EXPECT_FAILS(tree.Put("x", doc->GetRoot()), "NameTreeIterator is corrupt");
}

}  // namespace
}  // namespace vnx::SDF
