#include <gtest/gtest.h>

#include "PDF/OCG/Context.h"
#include "PDF/OCG/OCMD.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF::OCG {
namespace {

using namespace std::string_literals;
using namespace Test;

/// Group 5 is on and 6 is off unless the configuration says otherwise; 7 is the given object.
std::unique_ptr<PDFDoc> MakeLayers(const std::string& object, const std::string& config = "/OFF [6 0 R]") {
    auto objects = OnePage("", "",
                           {"/Type /OCG /Usage <</Print <</PrintState /OFF>>>>",
                            "/Type /OCG /Usage <</Print <</PrintState /ON>>>>", object});
    objects[0] += " /OCProperties <</OCGs [5 0 R 6 0 R] /D <<" + config + ">>>>";
    return MakeDoc(objects);
}

TEST(OCMD, DecidesByExpressionOrPolicy) {
    const std::pair<const char*, bool> cases[] = {
        {"",                                               true },
        {"/OCGs 6 0 R",                                    false},
        {"/OCGs 6 0 R /P /AllOff",                         true },
        {"/OCGs 3 0 R",                                    true },
        {"/OCGs [5 0 R 6 0 R]",                            true },
        {"/OCGs [5 0 R 6 0 R] /P /AllOn",                  false},
        {"/OCGs [5 0 R 6 0 R] /P /AnyOff",                 true },
        {"/OCGs [] /P /AnyOn",                             false},
        {"/OCGs [null] /P /AllOff",                        true },
        {"/OCGs 6 0 R /VE [/Not 6 0 R]",                   true },
        {"/OCGs 6 0 R /VE [/And 5 0 R [/Or 6 0 R 5 0 R]]", true },
        {"/OCGs 5 0 R /VE [/And 5 0 R 6 0 R]",             false},
        {"/OCGs 6 0 R /VE [/Xor 5 0 R]",                   false},
    };
    for (const auto& [entries, is_visible] : cases) {
        const auto doc = MakeLayers("/Type /OCMD "s + entries);
        EXPECT_EQ(OCMD(doc->GetSDFDoc().GetObj(7)).IsCurrentlyVisible(Context(doc->GetOCGConfig())), is_visible)
            << entries;
    }
}

/// Poppler reads no array that stands elsewhere, and shows what should be hidden.
TEST(OCMD, HoldsItsGroupsItself) {
    const auto doc = MakeLayers("[5 0 R 6 0 R]");
    const auto groups_of = [&](int number) {
        return Syntax(OCMD::Create(*doc, doc->GetSDFDoc().GetObj(number), OCMD::e_AllOn).GetSDFObj()->FindObj("OCGs"));
    };
    EXPECT_EQ(groups_of(7), "[5 0 R 6 0 R]");
    EXPECT_TRUE(OCMD::Create(*doc, doc->GetSDFDoc().GetObj(6), OCMD::e_AllOn).GetOCGs()->IsIndirect());
}

TEST(OCMD, AnExpressionInACircleLeavesItToThePolicy) {
    const auto doc = MakeLayers("[/Or 7 0 R 7 0 R]");
    const OCMD membership = OCMD::Create(*doc, doc->GetSDFDoc().GetObj(6), OCMD::e_AnyOff);
    membership.GetSDFObj()->Put("VE", doc->GetSDFDoc().GetObj(7));
    EXPECT_TRUE(membership.IsCurrentlyVisible(Context(doc->GetOCGConfig())));
}

TEST(Context, HiddenContentHidesAllInsideIt) {
    const auto doc = MakeLayers("");
    SDF::Obj *on = doc->GetSDFDoc().GetObj(5), *off = doc->GetSDFDoc().GetObj(6);
    Context context(doc->GetOCGConfig());
    const auto trace = [&] {
        std::string drawn;
        context.ResetOCStack();
        for (SDF::Obj* oc : {on, off, on, static_cast<SDF::Obj*>(nullptr)}) {
            context.PushOC(oc);
            drawn += context.IsContentDrawn() ? '+' : '-';
        }
        for (int i = 0; i < 5; ++i) {
            context.PopOC();
            drawn += context.IsContentDrawn() ? '+' : '-';
        }
        return drawn;
    };
    EXPECT_EQ(trace(), "+-----+++");
    context.SetNonOCDrawing(false);
    EXPECT_EQ(trace(), "+-----+--");
    context.SetOCDrawMode(Context::e_AllOC);
    EXPECT_EQ(trace(), "+++++++--");
}

TEST(Context, AppliesAllAutomaticStatesOfAnEvent) {
    const auto doc =
        MakeLayers("",
                   "/BaseState /OFF /ON [5 0 R] /AS [<</Event /View /Category [/View] /OCGs [5 0 R 6 0 R]>> "
                   "<</Event /Print /Category [/Print] /OCGs [5 0 R]>> "
                   "<</Event /Print /Category [/Print] /OCGs [6 0 R]>> "  // as from a second document
                   "<</Event /Print /Category [] /OCGs [5 0 R]>>]");
    const Group first(doc->GetSDFDoc().GetObj(5)), second(doc->GetSDFDoc().GetObj(6));
    Context context(doc->GetOCGConfig());
    context.ApplyAutoStates(Context::e_view);
    EXPECT_TRUE(context.GetState(first) && !context.GetState(second)) << "neither says anything on viewing";
    context.ApplyAutoStates(Context::e_print);
    EXPECT_TRUE(!context.GetState(first) && context.GetState(second));
    EXPECT_FALSE(doc->IsModified());
}

TEST(Group, IsListedOnceInItsConfiguration) {
    PDFDoc doc;
    Group a = Group::Create(doc, "a"), b = Group::Create(doc, "b");
    EXPECT_FALSE(doc.HasOC());
    const Config config = Config::Create(doc, true);
    for (const bool state : {true, false, false}) {
        a.SetInitialState(config, state);
        b.SetLocked(config, true);
        a.SetLocked(config, state);
    }
    EXPECT_TRUE(doc.HasOC() && a.IsValid() && b.IsLocked(config) && !a.GetInitialState(config));
    EXPECT_EQ(config.GetInitOnStates()->Size(), 0u);
    EXPECT_EQ(config.GetInitOffStates()->Size(), 1u);
    EXPECT_EQ(config.GetLockedOCGs()->Size(), 1u);
}

}  // namespace
}  // namespace vnx::PDF::OCG
