#include <gtest/gtest.h>

#include "PDF/Action.h"
#include "PDF/PDFDocViewPrefs.h"
#include "Support/DocChecks.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(PDFDocViewPrefs, StoresWhatViewersRead) {
    const auto doc = MakeDoc(OnePage(""));
    PDFDocViewPrefs prefs = doc->GetViewPrefs();
    EXPECT_EQ(prefs.GetViewArea(), Page::e_crop);
    prefs.SetNonFullScreenPageMode(PDFDocViewPrefs::e_FullScreen);
    EXPECT_EQ(prefs.GetSDFObj(), nullptr);

    prefs.SetPageMode(PDFDocViewPrefs::e_UseBookmarks);
    prefs.SetLayoutMode(PDFDocViewPrefs::e_TwoPageLeft);
    prefs.SetPref(PDFDocViewPrefs::e_FitWindow, true);
    prefs.SetDirection(false);
    prefs.SetPrintClip(Page::e_trim);
    prefs.SetInitialPage(Destination::CreateFitH(doc->GetPage(1), 7));
    EXPECT_EQ(doc->GetRoot()->FindName("PageMode"), "UseOutlines");
    EXPECT_EQ(prefs.GetLayoutMode(), PDFDocViewPrefs::e_TwoPageLeft);
    EXPECT_EQ(Syntax(prefs.GetSDFObj()), "<</Direction /R2L /FitWindow true /PrintClip /TrimBox>>");
    EXPECT_EQ(prefs.GetPrintClip(), Page::e_trim);
    EXPECT_EQ(Syntax(doc->GetOpenAction().GetDest().GetSDFObj()), "[3 0 R /FitH 7]");
    doc->SetOpenAction(Action());
    EXPECT_FALSE(doc->GetRoot()->HasKey("OpenAction"));
}

}  // namespace
}  // namespace vnx::PDF
