#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/GermanLocale.h"
#include "Support/MakeXps.h"
#include "Support/TestFonts.h"
#include "XPS/FixedPageReader.h"
#include "XPS/Package.h"
#include "XPS/WriteContext.h"

namespace vnx::xps {
namespace {

template <class Written>
std::string Write(const Written& written, WriteContext& context) {
    Filters::MemoryFilter output;
    Filters::FilterWriter writer(output);
    written.Write(context, writer);
    writer.Flush();
    return vnx::Test::AsText(output.GetData());
}

/// Reads a page and writes it again.
std::string Rewrite(const std::string& page, bool is_for_xps = true) {
    Package package(vnx::Test::Input(vnx::Test::MakeXps({page})));
    FixedPageReader reader(package, package.GetPages()[0]);
    WriteContext context;
    context.SetPackageLayout(is_for_xps);
    context.keeps_part_names = true;
    std::string content;
    while (const Element* const element = reader.GetNext())
        content += Write(*element, context);
    EXPECT_THAT(package.TakeNotes(), testing::IsEmpty()) << page;
    return Write(reader.GetPage(), context) + content + "</FixedPage>";  // its resources stand before the content
}

const std::string everything =
    R"(<FixedPage xmlns="http://schemas.microsoft.com/xps/2005/06" Width="500.5" Height="300" xml:lang="de &amp;"
           xmlns:x="http://schemas.microsoft.com/xps/2005/06/resourcedictionary-key" ContentBox="1,2,3,4" Name="P">
  <FixedPage.Resources><ResourceDictionary>
    <MatrixTransform x:Key="m&quot;&amp;" Matrix="1,0,0,1,5.5,0"/>
    <PathGeometry x:Key="g" Figures="M 0 0 L 5 5 9 9 z" FillRule="NonZero"/>
    <SolidColorBrush x:Key="b &lt;" Color="#80FF0000"/>
    <Canvas x:Key="v"><Path Data="M0,0 h5" Fill="#00FF00"/></Canvas>
  </ResourceDictionary></FixedPage.Resources>
  <Canvas RenderTransform="{StaticResource m&quot;&amp;}" Opacity="0.123456789" Clip="{StaticResource g}" Name="a&lt;b"
          FixedPage.NavigateUri="x?a=1&amp;b=2#5" AutomationProperties.Name="😀">
    <Canvas.OpacityMask><ImageBrush ImageSource="/i.png" Viewbox="0,0,1,1" Viewport="0,0,9,9"/></Canvas.OpacityMask>
    <Path Data="F1 M 1,2 L 3,4 5,6 C 1,2 3,4 5,6 A 5,6 30 0 1 7.5,8 q1,2 3,4 Z" Stroke="{StaticResource b &lt;}"
          StrokeDashArray="3  1 " StrokeDashCap="Round" StrokeThickness="1.5" StrokeLineJoin="Bevel"/>
    <Path Fill="sc#0.5,1,0,0"><Path.Data><PathGeometry Transform="2,0,0,2,0,0">
      <PathFigure StartPoint="1,1" IsFilled="false"><PolyLineSegment Points="2,2 3,3" IsStroked="false"/>
        <ArcSegment Size="4,4" RotationAngle="10" IsLargeArc="true" SweepDirection="Clockwise" Point="7,7"/></PathFigure>
      <PathFigure StartPoint="5,5" IsClosed="true"><PolyBezierSegment Points="1,1 2,2 3,3"/></PathFigure>
    </PathGeometry></Path.Data></Path>
  </Canvas>
  <Glyphs Fill="#FF000000" FontUri="/f.ttf#1" FontRenderingEmSize="9.25" OriginX="1" OriginY="2" BidiLevel="1"
          IsSideways="true" Indices="(2:1)17,50.5,,3;;,40;5,,7" UnicodeString="{}{R&amp;D &quot;😀" CaretStops="F"
          StyleSimulations="BoldSimulation"/>
  <Glyphs FontUri="/f.ttf" FontRenderingEmSize="9" OriginX="1" OriginY="2" UnicodeString="x">
    <Glyphs.Fill><VisualBrush Visual="{StaticResource v}" Viewbox="0,0,5,5" Viewport="0,0,5,5" TileMode="FlipXY"/></Glyphs.Fill>
  </Glyphs>
</FixedPage>)";

TEST(Writing, ReadsBackAsWritten) {
    const std::string once = Rewrite(everything);
    EXPECT_EQ(Rewrite(once), once);
    for (const char* part : {
             "<Path Data=\"F1 M1,2 L3,4 5,6 C1,2 3,4 5,6 A5,6 30 0 1 7.5,8 q1,2 3,4 Z \"",
             "RenderTransform=\"{StaticResource m&quot;&amp;}\"",
             "Clip=\"{StaticResource g}\"",
             "FixedPage.NavigateUri=\"x?a=1&amp;b=2#5\"",
             "Opacity=\"0.12346\"",
             "StrokeThickness=\"1.5\" Stroke=\"{StaticResource b &lt;}\" StrokeDashArray=\"3 1\" "
             "StrokeDashCap=\"Round\"",
             "<PathFigure StartPoint=\"1,1\" IsFilled=\"false\">\n<PolyLineSegment Points=\"2,2 3,3 \" "
             "IsStroked=\"false\"/>\n"
             "<ArcSegment Size=\"4,4\" RotationAngle=\"10\" IsLargeArc=\"true\" SweepDirection=\"Clockwise\" "
             "Point=\"7,7\"/>\n</PathFigure>\n<PathFigure StartPoint=\"5,5\" IsClosed=\"true\">\n",
             "Indices=\"(2:1)17,50.5,,3;;,40;5,,7\" UnicodeString=\"{}{R&amp;D &quot;😀\"",
             "<FixedPage xmlns=\"http://schemas.microsoft.com/xps/2005/06\"",
         })
        EXPECT_THAT(once, testing::HasSubstr(part));
}

TEST(Writing, IsTheSameInAnyLocale) {
    const std::string expected = Rewrite(everything);
    const vnx::Test::GermanLocale locale;
    EXPECT_EQ(Rewrite(everything), expected);
}

TEST(PathGeometry, ReadsTheShortForm) {
    const std::tuple<const char*, std::string, std::vector<double>> cases[] = {
        {"M 0,0 L 10,0 10,10 Z", "MLLZ", {0, 0, 10, 0, 10, 10}},
        {"M 10 10 L 20 20",      "ML",   {10, 10, 20, 20}     },
        {"M1-2l.5e1,-.5",        "Ml",   {1, -2, 5, -.5}      },
        {"F1 M0,0 10,10",        "FMM",  {1, 0, 0, 10, 10}    },
        {"M0,0 x5 L1,1",         "M",    {0, 0}               },
        {"M0,0 Z 5 L1,1",        "MZ",   {0, 0}               },
        {"M0,0 L1,1 2",          "ML",   {0, 0, 1, 1}         },
        {"5 M0,0",               "",     {}                   },
    };
    for (const auto& [text, operations, points] : cases) {
        PathGeometry geometry;
        geometry.ParseFigures(text);
        EXPECT_EQ(geometry.operations, operations) << text;
        EXPECT_EQ(geometry.points, points) << text;
    }
}

TEST(Glyphs, GetPlacesOfTheirOwnForTheWeb) {
    const std::string font = vnx::Test::ReadFile(vnx::Test::FontPath("DejaVu Sans Mono"));  // 60.2 wide
    Package package(vnx::Test::Input(vnx::Test::MakeXps(
        {
            "<Glyphs FontUri='/f.ttf' FontRenderingEmSize='10' OriginX='1' OriginY='2' BidiLevel='1' "
            "UnicodeString='abc'/>"
            "<Glyphs FontUri='/f.ttf' FontRenderingEmSize='10' OriginX='1' OriginY='2' IsSideways='true' Clip='M0,0 "
            "L9,9 0,9' "
            "UnicodeString='ab'/>"
    },
        {{"/f.ttf", font}})));
    FixedPageReader reader(package, package.GetPages()[0]);
    WriteContext context;
    context.SetPackageLayout(false);
    context.source = &package;
    EXPECT_THAT(Write(*reader.GetNext(), context),
                testing::HasSubstr("Indices=\",0,-60.20508;,0,-120.41016;,0,-180.61523\""));
    const std::string sideways = Write(*reader.GetNext(), context);
    EXPECT_THAT(sideways, testing::StartsWith("<Canvas Clip=\"M0,0 L9,9 0,9 \">\n<Glyphs "));
    EXPECT_THAT(sideways, testing::HasSubstr("OriginX=\"-2\" OriginY=\"1\""));
    EXPECT_THAT(sideways, testing::HasSubstr("RenderTransform=\"0,-1,1,0,0,0\""));
    EXPECT_THAT(sideways, testing::EndsWith("/>\n</Canvas>\n"));
}

}  // namespace
}  // namespace vnx::xps
