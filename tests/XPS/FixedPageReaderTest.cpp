/*
 * Turns page markup into packages held in memory and pulls the elements out one GetNext call at a
 * time, until it returns null. Order and nesting are compared as a short outline, with a letter or
 * bracket for an element. What the reader skips ends up as notes in the package, so the notes are
 * taken after the page has been read. Markup that isn't well-formed XML ends the reading with an
 * exception instead.
 */
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/MakeXps.h"
#include "XPS/FixedPageReader.h"
#include "XPS/Package.h"
#include "XPS/Resources/Brush.h"

namespace vnx::xps {
namespace {

/// The elements of the package's first page, a letter each, and a path's opacity where it isn't 1.
std::string Outline(Package& package) {
    FixedPageReader reader(package, package.GetPages().at(0));
    std::string outline;
    while (const Element* const element = reader.GetNext()) {
        // The type serves as an index, so the enumerators have to keep the values 0 to 3 in the
        // order canvas, end of canvas, glyphs, path. A value of 4 would append the terminating
        // null.
        outline += "()GP"[element->GetType()];
        // An opacity of 0.5 adds the digit 5; further decimals are cut off.
        if (element->GetType() == Element::e_path && element->opacity != 1)
            outline += std::to_string(static_cast<int>(element->opacity * 10));
    }
    return outline;
}

TEST(FixedPageReader, ReturnsWhatIsDrawnInOrder) {
    const std::string path = "<Path Data='M 0,0 L 9,9' Fill='#000000'/>";
    const std::string resources = "<Canvas.Resources><ResourceDictionary/></Canvas.Resources>";
    const std::string glyphs =
        "<Glyphs Fill='#000000' FontUri='/f.ttf' FontRenderingEmSize='9' OriginX='1' OriginY='2' UnicodeString='a'/>";
    // A canvas with nothing to draw yields neither bracket, even if it has resources. Resources
    // that follow a child are passed over without ending the canvas. A path whose fill can't be
    // found is dropped, but a canvas whose clip can't be found stays, and its children with it.
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {"nested canvases",             "<Canvas>" + path + "<Canvas>" + glyphs + "</Canvas></Canvas>" + path,             "(P(G))P"},
        {"canvases without content",    "<Canvas/><Canvas>" + resources + "</Canvas>" + path,                              "P"      },
        {"foreign elements",            "<x xmlns='y'>" + path + "</x><Canvas><x xmlns='y'/>" + path + "</Canvas>" + path, "(P)P"   },
        {"resources too late",          "<Canvas>" + path + resources + path + "</Canvas>",                                "(PP)"   },
        {"a group of glyphs",
         "<v:Glyphs xmlns:v='" + std::string(e_extension_address) + "'>" + path + "</v:Glyphs>" + path,                    "(P)P"   },
        {"broken elements",
         "<Path Fill='{StaticResource x}'><Path.Fill><VisualBrush><a/></VisualBrush></Path.Fill></Path><Glyphs/>" +
             path,                                                                                                         "P"      },
        {"a canvas whose clip is lost", "<Canvas Clip='{StaticResource x}'>" + path + "</Canvas>",                         "(P)"    },
    };
    for (const auto& [what, content, expected] : cases) {
        Package package(vnx::Test::Input(vnx::Test::MakeXps({content})));
        EXPECT_EQ(Outline(package), expected) << what;
    }
}

TEST(FixedPageReader, NotesWhatItLeavesOut) {
    Package package(vnx::Test::Input(vnx::Test::MakeXps({"<Path Fill='{StaticResource x}'/><Glyphs/><Path/>"})));
    // The last path has neither data nor fill and still counts, without a note.
    EXPECT_EQ(Outline(package), "P");
    const std::vector<SDF::DamageNote> notes = package.TakeNotes();
    // Stops the test if the count is off, as the indexing below isn't checked.
    ASSERT_EQ(notes.size(), 2);
    EXPECT_EQ(notes[0].ToString(), "Path: Path: Fill with the given xKey was not found in the Resource Dictionary");
    EXPECT_EQ(notes[1].ToString(), "Glyphs: FixedPage: Glyphs: Font Size is not specified");
}

TEST(FixedPageReader, FindsResourcesFromTheInnermostCanvasOutward) {
    const auto resources = [](const char* kind, const char* opacity) {
        return "<" + std::string(kind) +
               ".Resources><ResourceDictionary><SolidColorBrush x:Key='b' Color='#FF0000' Opacity='" + opacity +
               "'/></ResourceDictionary></" + kind + ".Resources>";
    };
    const std::string path = "<Path Data='M 0,0 L 9,9' Fill='{StaticResource b}'/>";
    // Both dictionaries define b, so the opacity tells which one was used: the path inside the
    // canvas finds 0.2 first, and the same path after the canvas is closed finds the page's 0.1.
    Package package(vnx::Test::Input(vnx::Test::MakeXps(
        {resources("FixedPage", "0.1") + "<Canvas>" + resources("Canvas", "0.2") + path + "</Canvas>" + path})));
    FixedPageReader reader(package, package.GetPages()[0]);
    std::vector<double> opacities;
    // The canvas and its end come out of GetNext too; the cast gives null for them.
    while (const Element* const element = reader.GetNext())
        if (const auto* const found = dynamic_cast<const Path*>(element))
            opacities.push_back(found->fill->opacity);
    EXPECT_THAT(opacities, testing::ElementsAre(0.2, 0.1));
}

TEST(FixedPageReader, EndsWithBrokenMarkup) {
    Package package(vnx::Test::Input(vnx::Test::MakeXps({"<Canvas><Path/><Path></Canvas>", "<Path/>"})));
    FixedPageReader reader(package, package.GetPages()[0]);
    // The closing tag of the canvas meets an open path. What stands before that place is still
    // delivered, so the error shows only at the third call.
    EXPECT_EQ(reader.GetNext()->GetType(), Element::e_canvas);
    EXPECT_EQ(reader.GetNext()->GetType(), Element::e_path);
    EXPECT_FAILS(reader.GetNext(), "XML Parsing error");
}

TEST(FixedPageReader, LeavesOutWhatIsTooDeep) {
    std::string start, end;
    // Each round opens four elements, which makes 80,000 levels. All are closed again, so the
    // markup is well-formed and depth is the only trouble.
    for (int i = 0; i < 20'000; ++i) {
        start += "<Path><Path.Fill><VisualBrush Viewbox='0,0,1,1' Viewport='0,0,1,1'><VisualBrush.Visual>";
        end += "</VisualBrush.Visual></VisualBrush></Path.Fill></Path>";
    }
    Package package(vnx::Test::Input(vnx::Test::MakeXps({start + end + "<Path Opacity='0.5'/>"})));
    // The outermost path survives the loss of what is nested too deep in it, and the reader finds
    // its way to the path behind it, whose 0.5 gives the 5.
    EXPECT_EQ(Outline(package), "PP5");
    EXPECT_EQ(package.TakeNotes().at(0).message, "Exceeds maximum nesting level");
}

TEST(FixedPage, HasBoxesOfItsOwn) {
    Package package(
        vnx::Test::Input(vnx::Test::MakeXps({"<FixedPage xmlns='http://schemas.microsoft.com/xps/2005/06' Width='816' "
                                             "Height='1056' ContentBox='10,20,100,50'/>"})));
    const FixedPageReader reader(package, package.GetPages()[0]);
    // ContentBox holds a corner and a size, while CommonRect takes two corners: 10 + 100 = 110 and
    // 20 + 50 = 70. Without a BleedBox the whole page counts.
    EXPECT_EQ(reader.GetPage().content_box, CommonRect(10, 20, 110, 70));
    EXPECT_EQ(reader.GetPage().bleed_box, CommonRect(0, 0, 816, 1056));
    EXPECT_FAILS(FixedPageReader(package, PageContent{"/lost"}), "Could not find page /lost");
}

}  // namespace
}  // namespace vnx::xps
