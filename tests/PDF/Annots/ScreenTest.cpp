#include "PDF/Annots/Movie.h"
#include "PDF/Annots/Screen.h"
#include "Support/Annotated.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;

TEST(Screen, KeepsItsActionAndLooksAndGetsNoAppearance) {
    Annotated<Screen> made("/Subtype /Screen /MK <</R 90.7>>", {"/S /Rendition"});
    made.annot.SetAction(Action(made.doc->GetSDFDoc().GetObj(6)));
    made.annot.SetScaleCondition(Screen::e_Never);
    EXPECT_EQ(made.annot.GetAction().GetSDFObj()->GetObjNum(), 6u);
    EXPECT_EQ(made.annot.GetRotation(), 90);
    EXPECT_EQ(made.Entry("MK"), "<</IF <</SW /N>>/R 90.7>>");
    EXPECT_EQ(Refreshed(made.annot), "none");
}

TEST(Movie, IsPlayedWhenItSaysSoOrSaysHow) {
    EXPECT_FALSE(Annotated<Movie>("").annot.IsToBePlayed());
    Annotated<Movie> made("/A <</Rate 2>>");
    EXPECT_TRUE(made.annot.IsToBePlayed());
    made.annot.SetToBePlayed(false);
    EXPECT_FALSE(made.annot.IsToBePlayed());
}

}  // namespace
}  // namespace vnx::PDF::Annots
