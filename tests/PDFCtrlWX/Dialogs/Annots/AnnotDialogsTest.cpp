/*
 * Drives the annotation property dialogs as a user would and checks that pressing OK writes the
 * touched values and leaves the rest alone. Edit opens the dialog with queued answers, lets a
 * callback set controls found by their numeric ids, presses OK and returns the printed annotation.
 * Further tests cover the data behind the dialogs without opening one, a document that changes
 * while a dialog is open, and the creation of a link through its dialogs.
 */
#include <wx/choice.h>
#include <wx/clrpicker.h>
#include <wx/listbox.h>
#include <wx/radiobut.h>
#include <wx/spinctrl.h>
#include <wx/textctrl.h>

#include "PDFCtrlWX/Dialogs/Annots/AnnotDialogData.h"
#include "PDFCtrlWX/Dialogs/Annots/AnnotDialogs.h"
#include "PDFCtrlWX/Support/DialogAnswers.h"
#include "PDFCtrlWX/Support/TestDialogView.h"
#include "SDF/Damage.h"
#include "SDF/Describe.h"
#include "Support/Annotated.h"

namespace vnx::PDF {
namespace {

using namespace Test;

/// All but the time of the change.
std::string GetState(const Annot& annot) {
    // The entry is erased from a clone, so that taking the state doesn't alter the annotation
    // under test.
    const SDF::ObjPtr copy = annot.GetSDFObj()->Resolve()->Clone();
    copy->Erase("M");
    return Describe(*copy);
}

/// Opens the dialog for an annotation, uses it, and presses OK.
std::string Edit(const Annotated<>& made, const std::function<void(wxDialog&)>& use = {}) {
    TestDialogView view(made.doc.get());
    const DialogAnswers answers({[&](wxDialog& dialog) {
        // Calling an empty std::function throws, so the callback is skipped when a test only wants
        // to press OK.
        if (use)
            use(dialog);
        DialogAnswers::PressOK(dialog);
    }});
    ShowAnnotProperties(view, made.annot, 1);
    return GetState(made.annot);
}

// The cast is to a reference, so a control of another type throws instead of yielding a null
// pointer.
template <class Control>
Control& Find(wxDialog& dialog, int id) {
    return dynamic_cast<Control&>(*dialog.FindWindow(id));
}

// Setting the colour in code doesn't send the event that a user's choice would, so it is sent by
// hand for the dialog to notice the change.
void PickColor(wxDialog& dialog, int id, const wxColour& color) {
    auto& picker = Find<wxColourPickerCtrl>(dialog, id);
    picker.SetColour(color);
    wxColourPickerEvent event(&picker, id, color);
    picker.GetEventHandler()->ProcessEvent(event);
}

// Many cases hold values that the controls can't show exactly, such as a width of 1.5 or 25, an
// unknown icon name or a CMYK fill. Others lack entries for which a dialog has to show some
// default. Neither may be rewritten just because OK was pressed.
TEST(AnnotDialogs, ChangeNothingThatWasNotTouched) {
    const char* const cases[] = {
        "/Subtype /Text /Name /Mine /C [0.333 0.5 0.1]",
        "/Subtype /Text",
        "/Subtype /Sound",
        "/Subtype /FileAttachment /Name /Tag",
        "/Subtype /Stamp /Name /Mine",
        "/Subtype /Link /H /T /BS <</W 3 /S /B>>",
        "/Subtype /Link /Border [0 0 1.5 [4 4]]",
        "/Subtype /FreeText /CA 0.29 /DS (x)",
        "/Subtype /FreeText /DA (/Helv 13 Tf) /C [1 0 0]",
        "/Subtype /Line /BS <</W 25 /S /D /D [4 4]>>",
        "/Subtype /Line",
        "/Subtype /PolyLine /Vertices [1 2 3 4] /LE [/Mine /Slash]",
        "/Subtype /Square /IC [0 0 0 1] /BS <</W 25>>",
        "/Subtype /Ink",
        "/Subtype /Highlight /BS <</W 2 /S /D>>",
        "/Subtype /Redact /T (A & B)",
        "/Subtype /Popup",
        "/Subtype /Mine",
    };
    for (const char* const entries : cases) {
        const Annotated<> made(entries);
        const std::string before = GetState(made.annot);
        EXPECT_EQ(Edit(made), before) << entries;
        // The time of the change is expected even when nothing else differs, which is why GetState
        // leaves it out.
        EXPECT_TRUE(made.annot.GetSDFObj()->FindObj("M"));
    }
}

TEST(AnnotDialogs, StoreWhatWasChanged) {
    // clang-format off
    const struct {
        // Each case starts from these entries, changes one control, and names the one entry to
        // look at afterwards. The key needn't be the one that seems obvious: a new width on a
        // square without /BS ends up in /Border as [0 0 7], and another kind of text markup
        // replaces /Subtype itself.
        const char* entries;
        std::function<void(wxDialog&)> use;
        const char *key, *expected;
    } cases[] = {
        {"/Subtype /Text", [](wxDialog& dialog) { Find<wxListBox>(dialog, 10010).SetSelection(1); }, "Name", "/Key"},
        {"/Subtype /FileAttachment", [](wxDialog& dialog) { Find<wxListBox>(dialog, 10010).SetSelection(2); }, "Name",
         "/Paperclip"},
        {"/Subtype /Stamp /Name /Draft", [](wxDialog& dialog) { Find<wxListBox>(dialog, 10010).SetSelection(14); },
         "Name", "/Draft"},
        {"/Subtype /Highlight", [](wxDialog& dialog) { Find<wxChoice>(dialog, 10010).SetSelection(3); }, "Subtype",
         "/StrikeOut"},
        {"/Subtype /Line /L [0 0 9 9]", [](wxDialog& dialog) { Find<wxChoice>(dialog, 10010).SetSelection(3); }, "LE",
         "[/None /OpenArrow]"},
        {"/Subtype /Square", [](wxDialog& dialog) { PickColor(dialog, 10008, *wxBLACK); }, "IC", "[0 0 0]"},
        {"/Subtype /Square /BS <</W 25 /S /D>>",
         [](wxDialog& dialog) { Find<wxTextCtrl>(dialog, 10011).SetValue("A & B"); }, "T", "(A & B)"},
        {"/Subtype /Square", [](wxDialog& dialog) { Find<wxSpinCtrl>(dialog, 10012).SetValue(7); }, "Border",
         "[0 0 7]"},
    };
    // clang-format on
    for (const auto& c : cases) {
        const Annotated<> made(c.entries);
        // Selecting an item of a list or choice in code sends no event, so these values have to be
        // read from the controls when OK is pressed.
        Edit(made, c.use);
        EXPECT_EQ(made.Entry(c.key), c.expected) << c.entries;
    }
}

TEST(AnnotDialogs, MakeRoomForLargerLettersAndThickerBorders) {
    const Annotated<> made("/Subtype /FreeText /Rect [10 60 90 90] /Contents (please check this sum)");
    // Without /P the annotation doesn't name its page.
    made.annot.GetSDFObj()->Erase("P");  // as in many documents
    Edit(made, [](wxDialog& dialog) {
        Find<wxChoice>(dialog, 10040).SetStringSelection("16");
        Find<wxSpinCtrl>(dialog, 10012).SetValue(5);
    });
    // The appearance has to be drawn anew with both values: "16 Tf" selects the font size and "5
    // w" sets the line width.
    EXPECT_THAT(Describe(*made.annot.GetAppearance()), AllOf(HasSubstr(" 16 Tf"), HasSubstr("5 w")));
    EXPECT_TRUE(GetDamageNotes(made.doc->GetSDFDoc()).empty());
}

// The dash style is changed while the width isn't, so the border is rewritten with a width the
// user never touched. A width of 25 is shown as 20 but must stay 25, whereas 1.5 comes out as 1.
TEST(AnnotDialogData, KeepsAWidthThatCouldNotBeShown) {
    for (const auto& [width, expected] : {
             std::pair(25.0, 25.0), {1.5, 1.0}
    }) {
        const Annotated<> made("/Subtype /Square /BS <</S /S /W " + std::to_string(width) + ">>");
        AnnotDialogData loaded = LoadAnnotDialogData(made.annot);
        // The limit is applied before the copy is made, so both states hold 20 and the width
        // counts as unchanged. Limiting only the copy would look like an edit from 25 to 20.
        loaded.m_border_width = std::min(loaded.m_border_width, 20);  // as the control does
        AnnotDialogData data = loaded;
        data.m_dash_style = 2;
        StoreAnnotDialogData(made.annot, data, loaded);
        EXPECT_EQ(made.annot.GetBorderStyle().width, expected);
        EXPECT_EQ(made.annot.GetBorderStyle().dash, (std::vector<double>{3, 1}));
    }
}

TEST(AnnotDialogs, ForgetADocumentThatIsNoLongerShown) {
    const Annotated<> made("/Subtype /Text");
    // Describe is used instead of GetState because here not even the time of the change may be
    // written.
    const std::string before = Describe(*made.annot.GetSDFObj());
    TestDialogView view(made.doc.get());
    const DialogAnswers answers({[&](wxDialog& dialog) {
        ++view.m_doc_count;
        Find<wxListBox>(dialog, 10010).SetSelection(1);
        DialogAnswers::PressOK(dialog);
    }});
    ShowAnnotProperties(view, made.annot, 1);
    EXPECT_EQ(Describe(*made.annot.GetSDFObj()), before);
}

TEST(CreateLink, AddsItWithAnAction) {
    const auto doc = MakeDoc(OnePage(""));
    TestDialogView view(doc.get());
    {
        // Cancelling the first dialog must return an invalid annotation and leave the page without
        // one, so nothing may be added before the dialogs are confirmed.
        const DialogAnswers answers({&DialogAnswers::Cancel});
        EXPECT_FALSE(CreateLinkWithDialog(view, 1, Rect(1, 2, 30, 40), Annot()).IsValid());
    }
    EXPECT_EQ(doc->GetPage(1).GetNumAnnots(), 0u);
    // Two dialogs appear, and accepting both as they are gives a go-to action.
    const DialogAnswers answers({&DialogAnswers::PressOK, &DialogAnswers::PressOK});
    const Annot link = CreateLinkWithDialog(view, 1, Rect(1, 2, 30, 40), Annot());
    EXPECT_EQ(doc->GetPage(1).GetNumAnnots(), 1u);
    EXPECT_EQ(link.GetRect(), Rect(1, 2, 30, 40));
    // EntryOf takes an annotation, so the action's dictionary is wrapped in one merely to read its
    // /S.
    EXPECT_EQ(EntryOf(Annot(link.GetSDFObj()->FindObj("A")), "S"), "/GoTo");
}

}  // namespace
}  // namespace vnx::PDF
