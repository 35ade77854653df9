#include <gdk/gdkx.h>
#include <wx/sizer.h>
#include <wx/textctrl.h>

#include "PDFCtrlWX/Dialogs/PropertyDialog.h"
#include "PDFCtrlWX/Support/TestDialogView.h"
#include "PDFCtrlWX/Support/ViewerWindow.h"

namespace vnx::PDF {
namespace {

using InputMethodTest = OnScreen;

TEST_F(InputMethodTest, GetsEnterAndEscapeBeforeADialogDoes) {
    TestDialogView view(nullptr);
    PropertyDialog dialog(view.GetWindow(), "test");
    auto* const text = new wxTextCtrl(&dialog, wxID_ANY);
    dialog.GetSizer()->Add(text);
    dialog.GetSizer()->Add(dialog.CreateButtonSizer(wxOK | wxCANCEL));
    dialog.Fit();
    dialog.Show();
    Do("sleep 0.1");
    XSetInputFocus(m_display, GDK_WINDOW_XID(gtk_widget_get_window(dialog.GetHandle())), RevertToParent, CurrentTime);
    XSync(m_display, False);
    text->SetFocus();
    ASSERT_TRUE(WaitUntil([&] { return text->HasFocus(); }));

    Do("key ctrl+shift+u type 78");
    Do("key Escape");  // drops the "x" that is being composed
    Do("key ctrl+shift+u type 74");
    Do("key Return");  // takes the "t"
    EXPECT_TRUE(WaitUntil([&] { return text->GetValue() == "t"; }));
    EXPECT_TRUE(dialog.IsShown());
    Do("key Escape");
    EXPECT_TRUE(WaitUntil([&] { return !dialog.IsShown(); }));
}

}  // namespace
}  // namespace vnx::PDF
