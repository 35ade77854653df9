/*
 * Exercises the listing, reordering, creation, loading and storing of a link's actions on small
 * documents built from PDF text, then the page and dialogs that let a user do the same. Results
 * are read back mainly through Listed, which shows what a user would see, or Describe, which
 * prints the stored object. Tests that open a dialog create their DialogAnswers before the call
 * that opens it, because the dialog is modal and its callbacks have to press the buttons from
 * inside that call.
 */
#include <wx/textctrl.h>
#include <wx/treectrl.h>

#include "PDFCtrlWX/Dialogs/Actions/ActionEditors.h"
#include "PDFCtrlWX/Dialogs/Actions/ActionPage.h"
#include "PDFCtrlWX/Dialogs/Actions/ActionRecord.h"
#include "PDFCtrlWX/Support/DialogAnswers.h"
#include "PDFCtrlWX/Support/TestDialogView.h"
#include "SDF/Describe.h"
#include "Support/Annotated.h"

namespace vnx::PDF {
namespace {

using namespace Test;

/// "Mouse Up: Open a web link (address); Run a JavaScript. Mouse Down: ..."
std::string Listed(const Annot& annot) {
    // A branch without items still prints its trigger and colon, so the separator of the next
    // branch follows directly, as in "Mouse Down:. Mouse Up: ...".
    std::string text;
    for (const ActionBranch& branch : ListActions(annot)) {
        text += std::string(text.empty() ? "" : ". ") + action_triggers[branch.place.trigger].label + ":";
        for (const ActionItem& item : branch.items) {
            text += std::string(" ") + action_kinds[static_cast<int>(item.kind)].label;
            for (const wxString& detail : item.details)
                text += " (" + detail.utf8_string() + ")";
        }
    }
    return text;
}

// Besides plain chains, the cases cover a chain that loops back (6 to 7 to 6), where each action
// must be listed once, and a /Dest without any action, which is listed as a go-to action. In the
// last case /A and /U both count as Mouse Up but stay separate branches, /PO isn't listed, and /D
// keeps its branch although its sound is left out.
TEST(ActionList, ShowsWhatUsersCanChange) {
    // clang-format off
    const struct {
        // The strings in "more" become further objects numbered from 6, so "/A 6 0 R" points to
        // the first of them. Object 3 is the first page, hence "Page: 1", while 99 doesn't exist
        // and gives "?".
        const char *what, *entries;
        std::vector<std::string> more;
        const char* expected;
    } cases[] = {
        {"none", "", {}, ""},
        {"a circle",
         "/A 6 0 R",
         {"/S /JavaScript /Next 7 0 R", "/S /URI /URI (http://a.b/\303\274) /Next 6 0 R"},
         "Mouse Up: Run a JavaScript Open a web link (http://a.b/ü)"},
        {"an array",
         "/A <</S /JavaScript /Next [<</S /ResetForm>> <</S /Hide>>]>>",
         {},
         "Mouse Up: Run a JavaScript Reset a form Show/Hide a field"},
        {"a missing page",
         "/A <</S /GoTo /D [99 0 R /Fit]>>",
         {},
         "Mouse Up: Go to a page in this document (Page: ?) (Unknown)"},
        {"a page and its zoom",
         "/A <</S /GoTo /D [3 0 R /XYZ 10 20 null]>>",
         {},
         "Mouse Up: Go to a page in this document (Page: 1) (Inherit Zoom)"},
        {"a place without more",
         "/Dest [3 0 R /XYZ 10 20 1]",
         {},
         "Mouse Up: Go to a page in this document (Page: 1) (Actual Size)"},
        {"two kinds of a click",
         "/A <</S /URI>> /AA <</U <</S /Hide>> /PO <</S /Hide>> /D <</S /Sound>> >>",
         {},
         "Mouse Up: Open a web link. Mouse Down:. Mouse Up: Show/Hide a field"},
    };
    // clang-format on
    for (const auto& c : cases)
        EXPECT_EQ(Listed(Annotated<>(std::string("/Subtype /Link ") + c.entries, c.more).annot), c.expected) << c.what;
}

// A listed action must be found again in the stored chain even though unlisted ones stand between.
// The chain is Sound, URI, Sound, JavaScript, of which the list shows the second and the fourth.
TEST(ActionList, ChangesTheActionThatIsMeant) {
    // The sound isn't listed.
    const std::string chain =
        "<</S /Sound /Next <</S /URI /URI (a) /Next <</S /Sound /Next <</S /JavaScript /JS (b)>> >> >> >>";
    for (const char* const trigger : {"/A ", "/AA <</U "}) {
        // The second trigger opens an /AA dictionary that needs a closing ">>". Its third
        // character tells the two apart: 'A' in "/AA <</U ", a space in "/A ".
        const std::string entries = trigger + chain + (trigger[2] == 'A' ? ">>" : "");
        const Annotated<> link("/Subtype /Link " + entries), moved("/Subtype /Link " + entries);
        // The items are copied, since the list returned by ListActions is a temporary. Their
        // places are also used on the other link, which works because both were built from the
        // same text.
        const auto items = ListActions(link.annot)[0].items;
        ASSERT_EQ(items.size(), 2u);
        DeleteAction(link.annot, items[0].place);
        EXPECT_EQ(Listed(link.annot), "Mouse Up: Run a JavaScript") << trigger;
        // The target is the position of the previous listed item, not the one just before. A
        // single step up would only swap the script with the sound in front of it and leave the
        // list as it was.
        MoveActionUp(moved.annot, items[1].place, items[0].place.position);
        EXPECT_EQ(Listed(moved.annot), "Mouse Up: Run a JavaScript Open a web link (a)") << trigger;
    }
    // The link starts with a destination and no action, and appending must keep that destination
    // as the first entry of the list.
    const Annotated<> link("/Subtype /Link /Dest [3 0 R /Fit]");
    AppendAction(link.annot, 0, Action::CreateURI(link.doc->GetSDFDoc(), "b"));
    EXPECT_EQ(Listed(link.annot), "Mouse Up: Go to a page in this document (Page: 1) (Fit Page) Open a web link (b)");
}

// Storing data that equals what was loaded must leave the action as it was. The cases hold details
// that rebuilding would easily lose: an exact position, names that lead nowhere, a script kept in
// a stream, a byte that isn't valid UTF-8, and an extra file entry.
TEST(ActionRecord, KeepsWhatIsNotChanged) {
    const struct {
        ActionKind kind;
        const char* action;
    } cases[] = {
        {ActionKind::e_goto,   "/S /GoTo /D [3 0 R /XYZ 100 500 1.5]"               },
        {ActionKind::e_goto,   "/S /GoTo /D (gone)"                                 },
        {ActionKind::e_reset,  "/S /ResetForm /Fields [(gone)]"                     },
        {ActionKind::e_submit, "/S /SubmitForm /F (a.fdf) /Flags 1 /Fields [(gone)]"},
        {ActionKind::e_script, "/S /JavaScript /JS 7 0 R"                           },
        {ActionKind::e_uri,    "/S /URI /URI (http://example.org/\374)"             },
        {ActionKind::e_launch, "/S /Launch /F <</Type /Filespec /F (a) /EF <<>> >>" },
    };
    for (const auto& c : cases) {
        // The action is object 6 and the stream is object 7, which only the script case refers to.
        const Annotated<> link("/Subtype /Link /A 6 0 R", {c.action, Stream("", "app.alert(1)")});
        SDF::Obj& action = *link.annot.GetSDFObj()->FindObj("A");
        const std::string before = Describe(action);
        const ActionDialogData data = LoadActionData(*link.doc, c.kind, action);
        // The same data serves as the new and the loaded state, so no value counts as changed.
        StoreActionData(*link.doc, c.kind, action, data, data);
        EXPECT_EQ(Describe(action), before);
        if (c.kind == ActionKind::e_script) {
            EXPECT_EQ(data.m_script, "app.alert(1)");
        }
    }
}

// One text with a non-ASCII letter goes through all four kinds that hold text, since they don't
// store it alike: the address is compared as UTF-8 bytes, the script as a PDF text string.
TEST(ActionRecord, StoresTextsAsTyped) {
    const Annotated<> link("/Subtype /Link");
    const wxString text = wxString::FromUTF8("https://example.org/ü");
    ActionDialogData data;
    data.m_url = data.m_script = data.m_path = text;
    const Action uri = CreateAction(*link.doc, ActionKind::e_uri, data);
    EXPECT_EQ(uri.GetSDFObj()->FindObj("URI")->GetStringView(), "https://example.org/ü");
    const Action script = CreateAction(*link.doc, ActionKind::e_script, data);
    EXPECT_EQ(script.GetSDFObj()->FindObj("JS")->GetAsPDFText(), UString(u"https://example.org/ü"));
    const Action launch = CreateAction(*link.doc, ActionKind::e_launch, data);
    EXPECT_EQ(LoadActionData(*link.doc, ActionKind::e_launch, *launch.GetSDFObj()).m_path, text);
    const Action submit = CreateAction(*link.doc, ActionKind::e_submit, data);
    EXPECT_EQ(LoadActionData(*link.doc, ActionKind::e_submit, *submit.GetSDFObj()).m_url, text);
    // No field indices are set in the data, and the entry is then left out rather than written as
    // an empty array.
    EXPECT_FALSE(submit.GetSDFObj()->FindObj("Fields"));
}

// The /XYZ corner is given in unrotated page coordinates, so it moves with the rotation. For the
// box [10 20 80 90], a clockwise turn by 90 brings the lower left corner (10, 20) to the top left
// of the display; at 180 it is (80, 20), at 270 (80, 90).
TEST(ActionRecord, GoesToTheCornerThatIsDisplayedTopLeft) {
    const struct {
        const char *rotation, *dest;
    } cases[] = {
        {"0",   "[3R /XYZ 10 90 1]"},
        {"90",  "[3R /XYZ 10 20 1]"},
        {"180", "[3R /XYZ 80 20 1]"},
        {"270", "[3R /XYZ 80 90 1]"},
    };
    ActionDialogData data;
    data.m_zoom = 1;
    for (const auto& c : cases) {
        const Annotated<> link("/Subtype /Link", {}, std::string("/CropBox [10 20 80 90] /Rotate ") + c.rotation);
        const Action action = CreateAction(*link.doc, ActionKind::e_goto, data);
        EXPECT_EQ(Describe(*action.GetSDFObj()->FindObj("D")->Resolve()), c.dest) << c.rotation;
    }
}

TEST(ActionRecord, ShowsTheFieldsThatAreSent) {
    // The extra objects are numbered from 5 here: the action is 5 and the fields a, b and c are 6,
    // 7 and 8.
    std::vector<std::string> objects = OnePage(
        "", "", {"/S /SubmitForm /Fields [(b)] /Flags 1", "/FT /Tx /T (a)", "/FT /Tx /T (b)", "/FT /Tx /T (c)"});
    objects[0] += " /AcroForm <</Fields [6 0 R 7 0 R 8 0 R]>>";
    const auto doc = MakeDoc(objects);
    SDF::Obj& action = *doc->GetSDFDoc().GetObj(5);
    const ActionDialogData loaded = LoadActionData(*doc, ActionKind::e_submit, action);
    // Flag 1 turns /Fields into a list of exclusions. With b excluded, a and c are sent, which are
    // the indices 0 and 2.
    EXPECT_EQ(loaded.m_field_indices, (std::vector<int>{0, 2}));
    ActionDialogData data = loaded;
    data.m_field_indices = {0};
    StoreActionData(*doc, ActionKind::e_submit, action, data, loaded);
    EXPECT_EQ(Describe(*action.FindObj("Fields")), "[(a)]");
    // The new list names what is sent, so the flag has to go. If it stayed, "[(a)]" would mean all
    // fields but a.
    EXPECT_FALSE(Action(&action).GetFormActionFlag(Action::e_exclude));
}

TEST(ActionPage, AddsAndEditsActions) {
    const Annotated<> link("/Subtype /Link");
    TestDialogView view(link.doc.get());
    ActionPage page(view.GetWindow(), view, link.annot);
    const auto type = [](wxDialog& dialog, int id, const char* text) {
        dynamic_cast<wxTextCtrl&>(*dialog.FindWindow(id)).SetValue(wxString::FromUTF8(text));
    };
    // EditAction takes no argument and works on the selection. The first child of the root is the
    // trigger, and the first child of that is the action.
    const auto select_first = [&] {
        wxTreeCtrl& tree = page.GetActionTree();
        wxTreeItemIdValue cookie;
        tree.SelectItem(tree.GetFirstChild(tree.GetFirstChild(tree.GetRootItem(), cookie), cookie));
    };
    {
        // The answers live in a block of their own, so that they are gone before the next ones are
        // made.
        const DialogAnswers answers({[&](wxDialog& dialog) {
            type(dialog, 10004, "https://example.org/ü");
            DialogAnswers::PressOK(dialog);
        }});
        page.AddAction(0, ActionKind::e_uri);
    }
    EXPECT_EQ(Listed(link.annot), "Mouse Up: Open a web link (https://example.org/ü)");
    {
        select_first();
        const DialogAnswers answers({[&](wxDialog& dialog) {
            type(dialog, 10004, "http://a.b");
            DialogAnswers::PressOK(dialog);
        }});
        page.EditAction();
    }
    EXPECT_EQ(Listed(link.annot), "Mouse Up: Open a web link (http://a.b)");

    {  // the host shows another document meanwhile
        select_first();
        const DialogAnswers answers({[&](wxDialog& dialog) {
            ++view.m_doc_count;
            type(dialog, 10004, "http://c.d");
            DialogAnswers::PressOK(dialog);
        }});
        page.EditAction();
    }
    EXPECT_EQ(Listed(link.annot), "Mouse Up: Open a web link (http://a.b)");
}

TEST(ActionEditors, AskForAPageThatExists) {
    const Annotated<> link("/Subtype /Link");
    TestDialogView view(link.doc.get());
    const auto go_to = [](wxDialog& dialog, const char* page_num) {
        dynamic_cast<wxTextCtrl&>(*dialog.FindWindow(10006)).SetValue(page_num);
        DialogAnswers::PressOK(dialog);
    };
    // Two callbacks answer two dialogs in turn. The first tries page 999 and then page 1 in the
    // same dialog, and the second accepts what it is offered, which gives "Fit Page".
    const DialogAnswers answers({[&](wxDialog& dialog) {
                                     go_to(dialog, "999");
                                     // A refused page number must keep the dialog open, otherwise
                                     // the second attempt would have nothing to act on.
                                     EXPECT_TRUE(dialog.IsModal());
                                     go_to(dialog, "1");
                                 },
                                 &DialogAnswers::PressOK});
    ChooseAndCreateAction(view, view.GetWindow(), link.annot, 0, ActionKind::e_goto);
    EXPECT_EQ(Listed(link.annot), "Mouse Up: Go to a page in this document (Page: 1) (Fit Page)");
}

}  // namespace
}  // namespace vnx::PDF
