#include <gtest/gtest.h>

#include "PDF/Action.h"
#include "PDF/FileSpec.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

TEST(Action, FindsItsKindAndItsPage) {
    const struct {
        const char* action;
        Action::Type type;
        bool leads_to_the_page;
    } cases[] = {
        {"[3 0 R /FitZ]",         Action::e_GoTo,             true },
        {"[0 /Fit]",              Action::e_GoTo,             true },
        {"[1 /Fit]",              Action::e_GoTo,             false},
        {"[2147483647 /Fit]",     Action::e_GoTo,             false},
        {"[3 0 R]",               Action::e_GoTo,             false},
        {"/S /GoTo /D (string)",  Action::e_GoTo,             true },
        {"/S /GoTo /D /name",     Action::e_GoTo,             true },
        {"/S /GoTo /D /string",   Action::e_GoTo,             false},
        {"/S /GoToR /D [0 /Fit]", Action::e_GoToR,            false},
        {"/S /RichMediaExecute",  Action::e_RichMediaExecute, false},
        {"/S /Foo",               Action::e_Unknown,          false},
    };
    for (const auto& c : cases) {
        auto objects = OnePage("", "", {c.action});
        objects[0] += " /Dests <</name [3 0 R /Fit]>> /Names <</Dests <</Names [(string) <</D [3 0 R /Fit]>>]>>>>";
        const auto doc = MakeDoc(objects);
        const Action action(doc->GetSDFDoc().GetObj(5));
        EXPECT_EQ(action.GetType(), c.type) << c.action;
        EXPECT_EQ(action.GetDest().IsValid() && action.GetDest().GetPage() == doc->GetPage(1), c.leads_to_the_page)
            << c.action;
    }
    EXPECT_FAILS(Action().GetType(), "Invalid Action");
    EXPECT_FAILS(Destination().GetPage(), "The Destination is not valid");
}

TEST(Action, IsCreatedWithItsEntries) {
    const auto doc = MakeDoc(OnePage(""));
    SDF::SDFDoc& objects = doc->GetSDFDoc();
    const Action named = Action::CreateGoto("there", Destination::CreateFitR(doc->GetPage(1), 1, 2, 3, 4));
    EXPECT_EQ(Syntax(named.GetSDFObj()), "<</D (there) /S /GoTo>>");
    EXPECT_EQ(Syntax(named.GetDest().GetSDFObj()), "[3 0 R /FitR 1 2 3 4]");
    EXPECT_EQ(Syntax(Action::CreateJavaScript(objects, u"alert('日本')").GetSDFObj()),
              "<</JS (alert('日本')) /S /JavaScript>>");
    for (const char* script : {"alert('Grüße')", "alert('Gr\374\337e')"})
        EXPECT_EQ(Syntax(Action::CreateJavaScript(objects, script).GetSDFObj()),
                  "<</JS (alert('Grüße')) /S /JavaScript>>");
    EXPECT_FAILS(Action::CreateJavaScript(objects, static_cast<const char*>(nullptr)), "The text is null");
    EXPECT_EQ(Syntax(Action::CreateGotoRemote(FileSpec::CreateURL(objects, "u"), 3).GetSDFObj()->FindObj("D")),
              "[3 /Fit]");

    Action submit = Action::CreateSubmitForm(FileSpec::CreateURL(objects, "u"));
    submit.SetFormActionFlag(Action::e_export_format, true);
    submit.SetFormActionFlag(Action::e_xfdf, true);
    EXPECT_EQ(submit.GetSDFObj()->FindInt("Flags"), 36);
    submit.SetFieldList(std::vector<UString>{u"Größe", u"missing", u"名前"});
    std::vector<int> indices;
    EXPECT_TRUE(submit.GetFieldIndices(indices, std::vector<UString>{u"名前", u"other", u"Größe"}));
    EXPECT_EQ(indices, (std::vector{2, 0}));
}

}  // namespace
}  // namespace vnx::PDF
