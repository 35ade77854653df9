#include <gtest/gtest.h>
#include <gtk/gtk.h>
#include <wx/spinctrl.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include "PDF/Annots/Text.h"
#include "PDFCtrlWX/Dialogs/Print/PrintDialog.h"
#include "PDFCtrlWX/Support/Controls.h"
#include "PDFCtrlWX/Support/DialogAnswers.h"
#include "PDFCtrlWX/Support/TestDialogView.h"
#include "SDF/Security/StdSecurityHandler.h"

namespace vnx::PDF {
namespace {

/// The list that has this entry, which is then chosen.
void ChooseEntry(const wxDialog& dialog, const wxString& entry) {
    std::vector<wxChoice*> choices;
    ListControls(dialog, choices);
    for (wxChoice* const choice : choices)
        if (const int index = choice->FindString(entry); index >= 0)
            return Choose(*choice, index);
    ADD_FAILURE() << entry;
}

/// Whether a label says that within a few seconds. The dialog waits a moment before it counts its sheets.
bool Says(const wxDialog& dialog, const std::string& text) {
    for (int i = 0; i < 1000; ++i) {
        if (GetText(dialog).ends_with(" " + text))
            return true;
        wxTheApp->Yield();
        wxMilliSleep(5);
    }
    return false;
}

TEST(PrintDialog, CountsTheSheets) {
    PDFDoc doc;
    for (int i = 0; i < 7; ++i)
        doc.PagePushBack(doc.PageCreate());
    TestDialogView view(&doc);
    const DialogAnswers answers({[](wxDialog& dialog) {
        EXPECT_TRUE(Says(dialog, "of 7 pages"));
        ChooseEntry(dialog, "Multiple pages per sheet");
        ChooseEntry(dialog, "6 (3/2)");
        EXPECT_TRUE(Says(dialog, "of 2 pages"));
        ChooseEntry(dialog, "Odd pages only");
        EXPECT_TRUE(Says(dialog, "of 1 page"));
        ChooseEntry(dialog, "None");
        EXPECT_TRUE(Says(dialog, "of 4 pages"));
        DialogAnswers::Cancel(dialog);
    }});
    ShowPrintDialog(view);
}

TEST(PrintDialog, AnotherTypeOfScalingBeginsWithTheFullSize) {
    PDFDoc doc;
    doc.PagePushBack(doc.PageCreate());
    TestDialogView view(&doc);
    const DialogAnswers answers({[](wxDialog& dialog) {
        auto& zoom = GetControl<wxSpinCtrlDouble>(dialog);
        ChooseEntry(dialog, "Custom scale");
        zoom.SetValue(50);
        ChooseEntry(dialog, "Reduce to printer margins");
        EXPECT_EQ(zoom.GetValue(), 100);
        for (const auto& [typed, value] : {
                 std::pair("66,7", 66.7), {"66.7",    66.7 },
                   {" 75 ",    75.0 },
                   {"1.234,5", 100.0}
        }) {
            gtk_entry_set_text(GTK_ENTRY(zoom.GetHandle()), typed);
            EXPECT_EQ(zoom.GetValue(), value) << typed;
        }
        DialogAnswers::Cancel(dialog);
    }});
    ShowPrintDialog(view);
}

TEST(PrintDialog, RefusesPagesThatAreNotThere) {
    PDFDoc doc;
    doc.PagePushBack(doc.PageCreate());
    TestDialogView view(&doc);
    const DialogAnswers answers({[](wxDialog& dialog) {
                                     Select(dialog, "Pages");
                                     GetControl<wxTextCtrl>(dialog).SetValue("2");
                                     DialogAnswers::PressOK(dialog);  // at once
                                     EXPECT_TRUE(dialog.IsModal());
                                     DialogAnswers::Cancel(dialog);
                                 },
                                 [](wxDialog& message) {
                                     EXPECT_EQ(GetText(message), "Error!: Please enter a valid page range");
                                     DialogAnswers::PressOK(message);
                                 }});
    ShowPrintDialog(view);
}

TEST(PrintDialog, AddsASummaryOfTheComments) {
    PDFDoc doc;
    Page page = doc.PageCreate();
    doc.PagePushBack(page);
    Annots::Text note = Annots::Text::Create(doc.GetSDFDoc(), Rect(100, 100, 120, 120), u"Mind the gap");
    page.AnnotPushBack(note.GetSDFObj());
    TestDialogView view(&doc);
    const DialogAnswers answers({[](wxDialog& dialog) {
        ChooseEntry(dialog, "Document, Annotations and Comments");
        EXPECT_TRUE(Says(dialog, "of 2 pages"));
        ChooseEntry(dialog, "Document Only");
        EXPECT_TRUE(Says(dialog, "of 1 page"));
        DialogAnswers::Cancel(dialog);
    }});
    ShowPrintDialog(view);
    EXPECT_EQ(doc.GetPageCount(), 1);
}

TEST(PrintDialog, RefusesWhatMayNotBePrinted) {
    PDFDoc doc;
    doc.PagePushBack(doc.PageCreate());
    auto handler = std::make_unique<SDF::StdSecurityHandler>();
    handler->ChangeMasterPassword("owner");
    handler->SetPermission(SDF::SecurityHandler::e_print, false);
    doc.SetSecurityHandler(std::move(handler));
    const char* bytes;
    size_t size;
    doc.Save(bytes, size);
    PDFDoc opened(std::span(reinterpret_cast<const uint8_t*>(bytes), size));
    ASSERT_TRUE(opened.InitStdSecurityHandler(""));
    TestDialogView view(&opened);
    const DialogAnswers answers({[&](wxDialog& message) {
        EXPECT_EQ(GetText(message), "Message: The document doesn't allow that.");
        DialogAnswers::PressOK(message);
    }});
    ShowPrintDialog(view);
}

}  // namespace
}  // namespace vnx::PDF
