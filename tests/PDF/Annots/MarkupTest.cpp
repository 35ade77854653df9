#include "PDF/Annots/Markup.h"
#include "Support/Annotated.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;

TEST(Markup, ReadsItsBorderEffectInEitherForm) {
    const struct {
        const char* entries;
        Markup::BorderEffect effect;
        double intensity;
    } cases[] = {
  // clang-format off
        {"",                        Markup::e_None,   0},
        {"/BE /Cloudy /BEI 1.5",    Markup::e_Cloudy, 1.5},
        {"/BE /Foggy",              Markup::e_None,   0},
        {"/BE <</S /C /I 2>>",      Markup::e_Cloudy, 2},
  // clang-format on
    };
    for (const auto& c : cases) {
        Annotated<Markup> made(c.entries);
        EXPECT_EQ(made.annot.GetBorderEffect(), c.effect) << c.entries;
        made.annot.SetBorderEffect(Markup::e_None);
        EXPECT_EQ(made.annot.GetBorderEffect(), Markup::e_None) << c.entries;
        EXPECT_EQ(made.annot.GetBorderEffectIntensity(), c.intensity) << c.entries;
    }
}

TEST(Markup, KeepsTheFormOfItsBorderEffect) {
    const struct {
        const char *before, *after;
    } cases[] = {
        {"",                          "/Cloudy2"         },
        {"/BE /None /BEI 1",          "/Cloudy2"         },
        {"/BE <</S /S>>",             "<</I 2/S /C>>none"},
        {"/BE 6 0 R",                 "<</I 2/S /C>>none"},
        {"/BE <</S /S /I 1>> /BEI 1", "<</I 2/S /C>>2"   },
    };
    for (const auto& c : cases) {
        Annotated<Markup> made(c.before, {"<</S /S /I 1>>"});
        made.annot.SetBorderEffect(Markup::e_Cloudy);
        made.annot.SetBorderEffectIntensity(2);
        EXPECT_EQ(made.Entry("BE") + made.Entry("BEI"), c.after) << c.before;
        EXPECT_EQ(made.annot.GetBorderEffectIntensity(), 2) << c.before;
        EXPECT_EQ(Describe(*made.doc->GetSDFDoc().GetObj(6)), "<</I 1/S /S>>") << "others may share it";
    }
}

TEST(Markup, ANewInteriorColorLeavesASharedArrayAlone) {
    Annotated<Markup> made("/C 6 0 R /IC 6 0 R", {"[0 0 0 1]"});
    made.annot.SetInteriorColor({1, 0.5, 0}, 3);
    EXPECT_EQ(made.Entry("IC") + made.Entry("C"), "[1 0.5 0][0 0 0 1]");
    EXPECT_EQ(made.annot.GetInteriorColorSpace().GetComponentNum(), 3);
    made.annot.SetInteriorColor({}, 0);
    EXPECT_EQ(made.Entry("IC"), "[]");
    EXPECT_FAILS(made.annot.SetInteriorColor({}, 5), "index out of bounds.");
}

TEST(Markup, KeepsItsContentWithinItsRectangle) {
    Annotated<Markup> made("/Rect [0 0 100 100] /RD [10 20 30 40]");
    EXPECT_EQ(made.annot.GetContentRect(), CommonRect(10, 20, 70, 60));
    made.annot.SetContentRect({120, 10, 50, 90});
    EXPECT_EQ(made.Entry("Rect") + made.Entry("RD"), "[0 0 120 100][50 10 0 10]");
    EXPECT_EQ(Annotated<Markup>("/RD [1 2]").annot.GetPadding(), CommonRect());
    EXPECT_EQ(Markup().GetPadding(), CommonRect());
}

TEST(Markup, GetsAPopupBesideIt) {
    Annotated<Markup> made("/Subtype /Text /Rect [100 100 120 120] /T /NoString /Subj (why)");
    const Popup popup = CreateDefaultPopup(made.annot, made.doc->GetSDFDoc());
    EXPECT_EQ(popup.GetRect(), CommonRect(180, 20, 380, 220));
    EXPECT_FALSE(popup.GetFlag(Annot::e_print) || popup.IsOpen());
    EXPECT_EQ(made.annot.GetPopup(), popup);
    EXPECT_EQ(popup.GetParent(), made.annot);
    EXPECT_EQ(made.annot.GetTitle(), UString());
    EXPECT_EQ(made.annot.GetSubject(), UString("why"));
}

}  // namespace
}  // namespace vnx::PDF::Annots
