/*
 * Reads resource dictionaries from markup, writes them again and compares the text, which shows
 * both what was understood and what was dropped. Entries that can't be read leave notes in the
 * package that lives beside the dictionary. Gradient stops are tested without markup: they are put
 * straight into a brush and come back sorted, with stops at 0 and 1.
 */
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/MakeXps.h"
#include "XPS/MarkupReader.h"
#include "XPS/Package.h"
#include "XPS/ResourceScope.h"
#include "XPS/Resources/Brush.h"
#include "XPS/Resources/ColorProfiles.h"
#include "XPS/Resources/ResourceDictionary.h"
#include "XPS/WriteContext.h"

namespace vnx::xps {
namespace {

using namespace vnx::Test;

/// A dictionary of this markup, and what it needs to live.
struct Resources {
    explicit Resources(const std::string& entries) {
        // The root declares the namespaces, so the entries come without them. The part name is the
        // base for relative references: from /p/1.fpage, ../a.png is /a.png.
        MarkupReader reader(Input("<ResourceDictionary xmlns='http://schemas.microsoft.com/xps/2005/06' xmlns:x="
                                  "'http://schemas.microsoft.com/xps/2005/06/resourcedictionary-key'>" +
                                  entries + "</ResourceDictionary>"),
                            "/p/1.fpage");
        // The reader has to stand on the dictionary before its entries can be parsed.
        EXPECT_TRUE(reader.Next());
        dictionary.ParseEntries(reader, scope);
    }

    std::string Write(bool is_xps = true) const {
        WriteContext context;
        context.is_xps = is_xps;
        // Keeps references as part names, so that the text can be read in again.
        context.keeps_part_names = is_xps;
        return Written([&](Filters::FilterWriter& writer) { dictionary.Write(context, writer); });
    }

    // The order of these members matters: the scope refers to the package, and the entry to the
    // scope and the dictionary. They are built from top to bottom and destroyed from bottom to
    // top, so the entry is gone before what it refers to.
    Package package{Input(MakeXps({""}))};
    ResourceScope scope{package};
    ResourceDictionary dictionary;
    ResourceScope::Entry entry{scope, dictionary};
};

TEST(ResourceDictionary, WritesWhatItReads) {
    const std::string entries =
        "<MatrixTransform x:Key='m' Matrix='2,0,0,2,0,0'/>"
        "<PathGeometry x:Key='g' Figures='M0,0 L1,1'/>"
        "<SolidColorBrush x:Key='s' Color='#80FF0000' Opacity='0.5'/>"
        "<ImageBrush x:Key='i&amp;j' ImageSource='{ColorConvertedBitmap ../a&amp;b.png  /c.icc}' Viewbox='0,0,10,20'"
        " Viewport='1,2,3,4' TileMode='FlipXY' Opacity='0.25' Transform='{StaticResource m}'/>"
        "<LinearGradientBrush x:Key='l' MappingMode='Absolute' StartPoint='0,0' EndPoint='9,0' SpreadMethod='Reflect'>"
        "<LinearGradientBrush.GradientStops><GradientStop Color='#000000' Offset='0.8'/><GradientStop Offset='1'/>"
        "<GradientStop Color='sc#1,0,0' Offset='0.2'/></LinearGradientBrush.GradientStops></LinearGradientBrush>"
        "<RadialGradientBrush x:Key='r' MappingMode='Absolute' Center='5,5' GradientOrigin='4,4' RadiusX='3'"
        " RadiusY='2'><RadialGradientBrush.GradientStops><GradientStop Color='#FFFFFF' Offset='0'/>"
        "</RadialGradientBrush.GradientStops></RadialGradientBrush>"
        "<Path x:Key='v' Data='M0,0 L1,1' Fill='{StaticResource s}'/>"
        "<VisualBrush x:Key='b' Visual='{StaticResource v}' Viewbox='0,0,1,1' Viewport='0,0,5,5' TileMode='Tile'/>"
        "<VisualBrush x:Key='c' Viewbox='0,0,1,1' Viewport='0,0,5,5'><VisualBrush.Visual>"
        "<Canvas><Path Data='M0,0 L1,1' Fill='#0000FF'/></Canvas></VisualBrush.Visual></VisualBrush>";
    const Resources resources(entries);
    EXPECT_TRUE(resources.package.GetContentType("/1.fpage").size());
    const std::string written = resources.Write();
    // Cuts off the outer element, as the constructor adds one of its own.
    const size_t start = written.find('\n'), end = written.rfind("</ResourceDictionary>");
    // Compares with the first output and not with the input, because writing changes the form:
    // names become absolute and a brush's opacity goes into its color.
    EXPECT_EQ(Resources(written.substr(start, end - start)).Write(), written);
    // Something lost at the first reading would be missing from both outputs, so the comparison
    // above can't show it. Here alpha 80 times opacity 0.5 gives 40, that is 128 * 0.5 = 64. The
    // stops keep their order, 0.8 before 0.2, and the one without a color is gone.
    for (const char* part :
         {"<SolidColorBrush Color=\"#40FF0000\" x:Key=\"s\"/>",
          "ImageSource=\"{ColorConvertedBitmap /a&amp;b.png /c.icc}\" Opacity=\"0.25\" x:Key=\"i&amp;j\"",
          "Transform=\"{StaticResource m}\"", "TileMode=\"FlipXY\"", "SpreadMethod=\"Reflect\"",
          "<GradientStop Color=\"#000000\" Offset=\"0.8\"/>\n<GradientStop Color=\"sc#1,0,0\" Offset=\"0.2\"/>",
          "Visual=\"{StaticResource v}\"", "<VisualBrush.Visual>\n<Canvas>"})
        EXPECT_NE(written.find(part), written.npos) << part << "\n" << written;
}

TEST(ResourceDictionary, LeavesOutWhatItCantRead) {
    // Of two entries with the same key the first one stays. The others fail for want of a key, a
    // viewport or a color profile, or because their element is unknown. The last brush shows that
    // reading goes on after all of them.
    Resources resources(
        "<SolidColorBrush x:Key='a' Color='#000000'/><SolidColorBrush x:Key='a' Color='#FFFFFF'/>"
        "<SolidColorBrush Color='#000000'/><ImageBrush x:Key='i' ImageSource='a.png' Viewbox='0,0,1,1'/>"
        "<ImageBrush x:Key='j' ImageSource='{ColorConvertedBitmap a.png}' Viewbox='0,0,1,1' Viewport='0,0,1,1'/>"
        "<Unknown x:Key='u'/><SolidColorBrush x:Key='z' Color='#FF0000'/>");
    EXPECT_EQ(resources.Write(),
              "<ResourceDictionary>\n<SolidColorBrush Color=\"#000000\" x:Key=\"a\"/>\n"
              "<SolidColorBrush Color=\"#FF0000\" x:Key=\"z\"/>\n</ResourceDictionary>\n");
    std::string notes;
    for (const SDF::DamageNote& note : resources.package.TakeNotes())
        notes += note.ToString() + "|";
    // Neither the repeated key nor the unknown element leaves a note.
    EXPECT_EQ(notes,
              "SolidColorBrush: Resources: resource dictionary elements must have x:Key value|"
              "ImageBrush: ImageBrush: viewport is not specified|"
              "ImageBrush: ImageBrush: ImageSource string could not be parsed.|");
}

/// Of gray stops, as "offset:gray".
std::string Normalized(std::initializer_list<std::pair<double, double>> stops) {
    LinearGradientBrush brush;
    for (const auto& [offset, gray] : stops)
        brush.stops.push_back({Color(1, gray, gray, gray), offset});
    // The profiles need a package to be built on, though these stops name no profile.
    const Package package(Input(MakeXps({""})));
    ColorProfiles profiles(package);
    std::string text;
    for (const GradientStop& stop : brush.GetNormalizedStops(profiles)) {
        char written[32];
        // The three components are equal, so the first stands for all. %g rounds to six digits,
        // which hides small errors of interpolation, and two such numbers fit into the buffer.
        std::snprintf(written, sizeof written, "%g:%g ", stop.offset, stop.color.components.Get(0));
        text += written;
    }
    return text;
}

TEST(GradientBrush, StopsGoFromZeroToOne) {
    // A stop outside the range is replaced by the color at the edge. With 0 at -1 and 1 at 3, the
    // color at 0 is 1/4 and at 1 it is 2/4. If all stops lie on one side, the nearest one fills
    // the whole range. Of several at one place the first and the last stay, which keeps a hard
    // edge.
    const struct {
        const char* what;
        std::initializer_list<std::pair<double, double>> stops;
        const char* normalized;
    } cases[] = {
  // clang-format off
        {"in disorder",     {{0.5, 1}, {0.2, 0}},                     "0:0 0.2:0 0.5:1 1:1 "        },
        {"from below",      {{-1, 0}, {1, 1}},                        "0:0.5 1:1 "                  },
        {"beyond",          {{0, 0}, {2, 1}},                         "0:0 1:0.5 "                  },
        {"on both sides",   {{-1, 0}, {3, 1}},                        "0:0.25 1:0.5 "               },
        {"many at a place", {{.3, 0}, {.3, .1}, {.3, .2}, {.3, 1}},   "0:0 0.3:0 0.3:1 1:1 "        },
        {"all below",       {{-2, 0}, {-1, 1}},                       "0:1 1:1 "                    },
        {"all beyond",      {{2, 0}, {3, 1}},                         "0:0 1:0 "                    },
        {"one",             {{0.5, 0.5}},                             "0:0.5 0.5:0.5 1:0.5 "        },
  // clang-format on
    };
    for (const auto& c : cases)
        EXPECT_EQ(Normalized(c.stops), c.normalized) << c.what;
}

}  // namespace
}  // namespace vnx::xps
