// Draws many kinds of page with the render sample, mutool and pdftoppm, each as a whole process that writes a PNG file,
// and then times the engine alone. A peer is stopped after some seconds, and then shows "nan" megabytes.
//
//     cmake --build --preset release --target render bench_render && build/release/bench/render [NAME [FOLDER]]
//
// With NAME only the pages whose names begin so are drawn; with FOLDER they are left there.

#include <cmath>
#include <cstdio>
#include <fstream>
#include <random>
#include <sstream>

#include "Filters/Deflater.h"
#include "Filters/FilterReader.h"
#include "Filters/JPEGCompress.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Corvix.h"
#include "PDF/ElementReader.h"
#include "PDF/PDFDoc.h"
#include "PDF/Page.h"
#include "PDF/Render/PDFAGG/RenderPage.h"
#include "Programs.h"
#include "Support/Files.h"
#include "Support/MakeFile.h"
#include "Support/Run.h"

namespace {

using namespace vnx;
using Bench::InChild;
using Bench::TimeProgram;

// Generates PDF pages that each strain one kind of drawing, then measures how long they take to
// draw. The makers build content as text and return a whole file, mostly through Page, with extra
// objects numbered from 5. The table at the end pairs names with makers; for each wanted entry
// main writes the file, runs the three programs on it and calls TimeEngine. Makers and engine runs
// each get a child process, so neither memory nor the state of Random passes from one to the next.
constexpr int e_width = 612, e_height = 792;

/// From 0 to `limit`, in hundredths; the same numbers in every run.
double Random(double limit) {
    // Has the default seed. Makers run in child processes, so this one does not advance in the
    // parent, and a page is the same whichever others are drawn. C++ leaves the order of arguments
    // open, so another compiler may hand the numbers out differently within a call.
    static std::mt19937 numbers;
    // The limit itself is not reached: 7 gives 0 to 6.99. A limit below 0.01 would divide by zero.
    return numbers() % static_cast<unsigned>(limit * 100) / 100.0;
}

// Puts a space behind each word and writes fractions with two places, as PDF does not allow
// exponents: 1.5, 2 and "l" give "1.50 2 l ". Finer steps are lost in the rounding.
template <class... Words>
std::string Line(const Words&... words) {
    std::ostringstream line;
    line << std::fixed;
    line.precision(2);
    ((line << words << ' '), ...);
    return line.str() + '\n';
}

std::string Page(std::string_view content, std::string_view resources, const std::vector<std::string>& more = {}) {
    return Test::MakeFile(Test::OnePage(content, resources, more, Line("/MediaBox [0 0", e_width, e_height, "]")));
}

std::string MakeText() {
    std::string content = "BT 10.7 TL 40 760 Td\n";
    // 68 lines at a leading of 10.7 go from 760 down to 43.1, so the text fills the page. Every
    // ninth line is bold, from the first on.
    for (int line = 0; line < 68; ++line) {
        content += line % 9 == 0 ? "/B 9 Tf [" : "/R 9 Tf [";
        for (int word = 0; word < 22; ++word) {
            content += '(';
            // Words have 2 to 8 letters. Frequent letters stand several times among the 36 to
            // choose from, so "e" comes up four times as often as "h".
            for (int letters = 2 + static_cast<int>(Random(7)); letters > 0; --letters)
                content += "eeeettaaooiinnsshrdlcumwfgypbvkTAS,."[static_cast<int>(Random(36))];
            // TJ subtracts these thousandths of the font size, so a negative number makes a gap:
            // -200 at size 9 moves 1.8 units to the right.
            content += Line(")", -200 - Random(100));
        }
        content += "] TJ T*\n";
    }
    return Page(content + "ET",
                "/Font <</R <</Type /Font /Subtype /Type1 /BaseFont /Times-Roman>> "
                "/B <</Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold>> >>");
}

/// One of the 10,000 areas and roads of a map: 50 segments, not yet painted.
std::string MakeTrail(bool is_area) {
    double x = Random(e_width), y = Random(e_height), direction = Random(6.28);
    std::string trail = Line(x, y, "m");
    for (int segment = 0; segment < 50; ++segment) {
        // Roads turn by about zero on average and wander. Areas turn by about 0.125 a step, which
        // makes 6.25 over 50 steps, nearly a full circle, so they come back close to their start.
        direction += Random(0.8) - (is_area ? 0.27 : 0.4);
        // Each segment is one unit long, since it adds the cosine and sine of the direction.
        trail += Line(x += std::cos(direction), y += std::sin(direction), "l");
    }
    return trail;
}

std::string MakeMap() {
    // The clip is an oval made of two curves, reaching from about 10 to 601 across the page, so
    // paths have to be cut at an edge that is not a rectangle.
    std::string content = "306 9 m 700 9 700 783 306 783 c -88 783 -88 9 306 9 c W n 0.3 w\n";
    for (int path = 0; path < 10'000; ++path) {
        const bool is_area = path % 3 == 0;
        // Areas are filled and roads are stroked, and PDF keeps a color for each: rg sets the one
        // for filling, RG the one for stroking.
        content += Line(Random(1), Random(1), Random(1), is_area ? "rg" : "RG");
        content += MakeTrail(is_area) + (is_area ? "f\n" : "S\n");
    }
    return Page(content, "");
}

/// 500,000 segments, with `each` behind every 50 and `last` behind them all.
std::string MakeTrails(const char* each, const char* last) {
    // The "q" here pairs with the first "Q" of the paths-clips page, whose text behind each trail
    // ends in "Q q" to drop one clip and prepare for the next. With an empty `each`, all trails
    // stay one path until `last` paints it.
    std::string content = "0.3 w q\n";
    for (int path = 0; path < 10'000; ++path)
        content += MakeTrail(true) + each;
    return Page(content + last, "");
}

/// 500,000 paths of one segment.
std::string MakeHatching() {
    std::string content = "0.3 w\n";
    for (int path = 0; path < 500'000; ++path) {
        // Kept in variables because the end is measured from the start: it lies up to 3 units away
        // in each direction.
        const double x = Random(e_width), y = Random(e_height);
        content += Line(x, y, "m", x + Random(6) - 3, y + Random(6) - 3, "l S");
    }
    return Page(content, "");
}

/// A measured curve: one path of 500,000 long segments.
std::string MakePlot() {
    std::string content = "0.3 w 0 400 m\n";
    // The points go from 0 to 600 across. With two decimals about eight in a row share the same x,
    // while the height jumps by up to 60, so the segments are mostly steep and overlap heavily.
    for (int i = 0; i < 500'000; ++i)
        content += Line(i * 0.0012, 400 + 200 * std::sin(i / 9000.0) + Random(60), "l");
    return Page(content + "S", "");
}

/// 100,000 words in all directions.
std::string MakeLabels() {
    std::string content = "BT /R 3 Tf\n";
    for (int label = 0; label < 100'000; ++label) {
        // Only odd labels are turned; even ones lie level.
        const double angle = label % 2 ? Random(6.28) : 0, c = std::cos(angle), s = std::sin(angle);
        // Tm replaces the text matrix instead of adding to it, so each label is placed and turned
        // independently of the one before.
        content += Line(c, s, -s, c, Random(e_width), Random(e_height), "Tm (Road", label, ") Tj");
    }
    return Page(content + "ET", "/Font <</R <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >>");
}

// Ten curved shapes in a cell of 12 by 12, repeated as the caller's steps say. Steps smaller than
// the cell make copies overlap: with an XStep of 0.5, 24 of them cover each point of the row.
std::string MakePattern(std::string_view steps) {
    std::string cell;
    for (int i = 0; i < 10; ++i)
        cell += Line(Random(1), Random(1), Random(1), "rg", Random(12), Random(12), "m", Random(12), Random(12), 12, 12,
                     Random(12), Random(12), "c f");
    std::string content = "/Pattern cs /P scn\n";
    // Twenty rectangles of the page's size, each moved by one unit, so nearly every pixel is
    // painted with the pattern twenty times.
    for (int layer = 0; layer < 20; ++layer)
        content += Line(layer, layer, e_width, e_height, "re f");
    return Page(content, "/Pattern <</P 5 0 R>>",
                {Test::Stream(
                    Line("/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 12 12] /Resources <<>>", steps), cell)});
}

/// Shapes all over the page, through which cells with steps larger than the page show.
std::string MakeLargePattern(std::string_view box, std::string_view entries) {
    // The cell's 300 shapes are spread over the whole page whatever the box is; a box of 16 by 16
    // cuts off nearly all of them, but they still have to be read.
    std::string cell, content = "/Pattern cs /P scn\n";
    for (int i = 0; i < 300; ++i)
        cell += Line(Random(1), Random(1), Random(1), "rg", Random(e_width), Random(e_height), "m", Random(e_width),
                     Random(e_height), Random(e_width), Random(e_height), Random(e_width), Random(e_height), "c f");
    for (int i = 0; i < 500; ++i)
        content += Line(Random(e_width), Random(e_height), 20, 20, "re f");
    return Page(content, "/Pattern <</P 5 0 R>>",
                {Test::Stream(Line("/PatternType 1 /PaintType 1 /TilingType 1 /Resources <<>>", box, entries), cell)});
}

// The matrix stretches the unit square of the function over the page. The function gives
// |sin(720xy)| in degrees for red, x for green, and for blue 1 - y above one half, otherwise y
// squared. At x = y = 0.5 that is 0, 0.5 and 0.25.
std::string MakeFunctionShading() {
    return Page("/S sh",
                Line("/Shading <</S <</ShadingType 1 /ColorSpace /DeviceRGB /Function 5 0 R /Matrix [", e_width, "0 0",
                     e_height, "0 0]>> >>"),
                {Test::Stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1]",
                              "{2 copy mul 720 mul sin abs 3 1 roll dup 0.5 gt {1 exch sub} {dup mul} ifelse}")});
}

std::string MakeSlide() {
    std::string content = Line("0.9 0.95 1 rg 0 0", e_width, e_height, "re f"), names;
    std::vector<std::string> groups;
    for (int i = 0; i < 200; ++i) {
        const std::string name = "/G" + std::to_string(i);
        // Every fifth group is multiplied, the others are drawn at 70 percent. The "q" and "Q"
        // keep this and the offset to one group. The largest offsets leave the rectangle of 120 by
        // 80 on the page, ending at 600 and 780.
        content +=
            Line("q", i % 5 == 0 ? "/Shade" : "/Fade", "gs 1 0 0 1", Random(480), Random(700), "cm", name, "Do Q");
        // Group i must be the i-th extra object, as its number is worked out here and not taken
        // from the list.
        names += Line(name, i + 5, "0 R");
        groups.push_back(Test::Stream(
            Line("/Subtype /Form /BBox [-9 -9 150 110] /Group <</S /Transparency /I", i % 2 ? "true" : "false", ">>"),
            Line(Random(1), Random(1), Random(1), "rg 0 0 120 80 re f 1 g 20 20 m 20 90 130 90 130 20 c B")));
    }
    return Page(content, "/ExtGState <</Fade <</ca 0.7>> /Shade <</BM /Multiply>> >> /XObject <<" + names + ">>",
                groups);
}

// Pictures of 24 million pixels.

constexpr int e_columns = 4000, e_rows = 6000;
// Matrices that place the unit square of a picture. The enlarged one gives each pixel one unit, so
// only 612 by 792 of them lie on the page. The turned one keeps the shape: its sides (480, 200)
// and (-300, 720) are at right angles and 520 and 780 long, 2 to 3 like 4000 to 6000.
constexpr std::string_view e_whole_page = "612 0 0 792 0 0", e_small = "40 0 0 60 99 99",
                           e_enlarged = "4000 0 0 6000 -2000 -3000", e_turned = "480 200 -300 720 220 -60";

// Two slopes and a checkerboard in red, green and blue, with a fine ripple of 0 to 22 over them.
// The largest value is 199 + 22 = 221, so no byte wraps round. The result takes 72 million bytes.
std::vector<uint8_t> MakeColors() {
    std::vector<uint8_t> colors;
    for (int y = 0; y < e_rows; ++y)
        for (int x = 0; x < e_columns; ++x)
            for (const int value : {x / 20, y / 30, (x / 90 + y / 70) % 2 * 150})
                colors.push_back(value + (x * 7 + y * 13) % 23);
    return colors;
}

std::string Picture(std::string_view entries, std::span<const uint8_t> data) {
    return Test::Stream(Line("/Subtype /Image /Width", e_columns, "/Height", e_rows, entries), Test::AsText(data));
}

std::string MakeJPEG(std::string_view entries) {
    const std::vector<uint8_t> colors = MakeColors();
    Filters::MemoryFilter samples(colors), jpeg;
    Filters::FilterReader reader(samples);
    // Takes rows before columns, and then the bytes of a row, three for each pixel.
    Filters::JPEG::JPEGCompress(jpeg, reader, e_rows, e_columns, 3 * e_columns, Filters::JPEG::e_rgb);
    return Picture(Line("/BitsPerComponent 8 /ColorSpace /DeviceRGB /Filter /DCTDecode", entries), jpeg.GetData());
}

std::vector<std::string> Photo() { return {MakeJPEG("")}; }

std::vector<std::string> FlatePhoto() {
    return {Picture("/BitsPerComponent 8 /ColorSpace /DeviceRGB /Filter /FlateDecode",
                    Filters::FlateCompress(MakeColors()))};
}

// The mask must be the second object, as the picture refers to it as "6 0 R". Opacity grows from
// one corner and is capped at 255 from x + y = 5100 on; without the cap it would wrap round.
std::vector<std::string> MaskedPhoto() {
    std::vector<uint8_t> alphas;
    for (int y = 0; y < e_rows; ++y)
        for (int x = 0; x < e_columns; ++x)
            alphas.push_back(std::min(255, (x + y) / 20));
    return {MakeJPEG("/SMask 6 0 R"), Picture("/BitsPerComponent 8 /ColorSpace /DeviceGray /Filter /FlateDecode",
                                              Filters::FlateCompress(alphas))};
}

// White paper with rows of dark strokes. One bit is one pixel, so a row has 500 bytes, and a
// margin of 40 bytes is 320 pixels wide.
std::vector<std::string> Scan() {
    constexpr int row_bytes = e_columns / 8;
    std::vector<uint8_t> bits(row_bytes * e_rows, 0xFF);
    for (int line = 300; line < e_rows - 300; line += 100)
        for (int x = 40; x < row_bytes - 40; ++x)
            for (int y = line + static_cast<int>(Random(60)); y < line + 55; ++y)
                bits[y * row_bytes + x] = 0xF0 >> x % 5;
    return {Picture("/BitsPerComponent 1 /ColorSpace /DeviceGray /Filter /FlateDecode", Filters::FlateCompress(bits))};
}

// The picture has to come first in what make_objects returns, to be object 5. The matrix is a
// reference to a constant with static storage, which is what allows it as a template argument.
template <std::vector<std::string> (*make_objects)(), const std::string_view& matrix>
std::string MakePicture() {
    return Page(Line(matrix, "cm /I Do"), "/XObject <</I 5 0 R>>", make_objects());
}

// Patch meshes.

std::string MeshPage(const std::string& data) {
    // A patch that stands alone takes 61 bytes in this layout: a flag, 12 points of two 16-bit
    // coordinates, and 4 colors of 3 bytes. Decode maps the full range of the coordinates to the
    // page.
    return Page("/S sh", "/Shading <</S 5 0 R>>",
                {Test::Stream(Line("/ShadingType 6 /ColorSpace /DeviceRGB /BitsPerCoordinate 16 /BitsPerComponent 8 "
                                   "/BitsPerFlag 8 /Decode [0",
                                   e_width, 0, e_height, "0 1 0 1 0 1]"),
                              data)});
}

/// Patches of the page's size whose points lie anywhere.
std::string MakeFolds() {
    std::string data;
    // 50 patches of 61 bytes. The first byte of each must be 0, for a patch that shares no edge
    // with the one before; any other flag would change how many bytes belong to it.
    for (int i = 0; i < 50 * 61; ++i)
        data += static_cast<char>(i % 61 == 0 ? 0 : static_cast<int>(Random(256)));
    return MeshPage(data);
}

std::string MakeMesh() {
    constexpr int cells = 16;
    // The points once round the edge of a patch, in the order in which the stream lists them, as
    // steps of a third of its side.
    constexpr int outline[12][2] = {
        {0, 0},
        {0, 1},
        {0, 2},
        {0, 3},
        {1, 3},
        {2, 3},
        {3, 3},
        {3, 2},
        {3, 1},
        {3, 0},
        {2, 0},
        {1, 0}
    };
    std::string data;
    for (int patch = 0; patch < cells * cells; ++patch) {
        data += '\0';
        for (const auto& [i, j] : outline) {
            // Position in a grid of points common to all patches: patch 17 starts at 3, 3. The
            // shift below depends only on u and v, so neighbors get the same points on a shared
            // edge and leave no gap.
            const int u = patch % cells * 3 + i, v = patch / cells * 3 + j;
            for (const double position : {u + 0.6 * std::sin(v), v + 0.6 * std::cos(u)}) {
                // Positions lie between -0.6 and 48.6, so the values run from 520 to 64,480 and
                // fit 16 bits without a sign. The high byte goes first.
                const int value = static_cast<int>((position + 1) * 1300);
                data += {static_cast<char>(value >> 8), static_cast<char>(value)};
            }
        }
        // Three bytes for each of the four corners, picked anew for each patch, so colors jump
        // where patches meet.
        for (int i = 0; i < 12; ++i)
            data += static_cast<char>(static_cast<int>(Random(256)));
    }
    return MeshPage(data);
}

// clang-format off
constexpr struct {
    // The names also choose what to draw and name the files, so variants share the beginning of a
    // name.
    std::string_view name;
    std::string (*make)();
    bool is_common = false;  ///< drawn at 72 and 300 dpi too
} pages[] = {
    {"text",            MakeText,                               true},
    {"map",             MakeMap,                                true},
    {"slide",           MakeSlide,                              true},
    {"mesh",            MakeMesh,                               true},
    {"folds",           MakeFolds},
    {"function",        MakeFunctionShading},
    {"labels",          MakeLabels},
    {"pattern-tiles",   [] { return MakePattern("/XStep 12.3 /YStep 12.3"); }},
    {"pattern-turned",  [] { return MakePattern("/XStep 12 /YStep 12 /Matrix [.8 .6 -.6 .8 0 0]"); }},
    {"pattern-row",     [] { return MakePattern("/XStep 0.5 /YStep 2000 /Matrix [1 0 0 1 0 400]"); }},
    {"pattern-large",   [] { return MakeLargePattern("/BBox [0 0 612 792]", "/XStep 2000 /YStep 2000"); }},
    {"pattern-small",   [] { return MakeLargePattern("/BBox [0 0 16 16]", "/XStep 2000 /YStep 2000"); }},
    {"pattern-slant",   [] {
        // Only the step across exceeds the page here. The cells are 20 high and repeat every 20
        // units upwards, so they stack as slightly turned strips.
        return MakeLargePattern("/BBox [0 0 612 20]", "/XStep 2000 /YStep 20 /Matrix [.9 .1 -.1 .9 0 0]");
    }},
    {"path-filled",     [] { return MakeTrails("", "f*"); }},
    {"path-stroked",    [] { return MakeTrails("", "S"); }},
    {"path-clip",       [] { return MakeTrails("", "W* n 0 0 612 792 re f"); }},
    {"path-plot",       MakePlot},
    {"paths-filled",    [] { return MakeTrails("f ", ""); }},
    {"paths-stroked",   MakeHatching},
    {"paths-clips",     [] { return MakeTrails("W n 0 0 612 792 re f Q q ", ""); }},
    {"jpeg",            MakePicture<Photo, e_whole_page>},
    {"jpeg-small",      MakePicture<Photo, e_small>},
    {"jpeg-enlarged",   MakePicture<Photo, e_enlarged>},
    {"jpeg-turned",     MakePicture<Photo, e_turned>},
    {"flate",           MakePicture<FlatePhoto, e_whole_page>},
    {"flate-small",     MakePicture<FlatePhoto, e_small>},
    {"flate-enlarged",  MakePicture<FlatePhoto, e_enlarged>},
    {"flate-turned",    MakePicture<FlatePhoto, e_turned>},
    {"masked",          MakePicture<MaskedPhoto, e_whole_page>, true},
    {"masked-small",    MakePicture<MaskedPhoto, e_small>},
    {"masked-enlarged", MakePicture<MaskedPhoto, e_enlarged>},
    {"masked-turned",   MakePicture<MaskedPhoto, e_turned>},
    {"scan",            MakePicture<Scan, e_whole_page>,        true},
    {"scan-small",      MakePicture<Scan, e_small>},
    {"scan-enlarged",   MakePicture<Scan, e_enlarged>},
    {"scan-turned",     MakePicture<Scan, e_turned>},
};
// clang-format on

void TimeEngine(const std::string& path, int dpi, int threads) {
    const double scale = dpi / 72.0;
    // Multiplied before dividing, to stay exact in whole numbers: 150 dpi gives 1275 by 1650.
    const int width = e_width * dpi / 72, height = e_height * dpi / 72;
    std::vector<uint8_t> pixels(static_cast<size_t>(width) * height * 4, 255);
    const double seconds = Bench::Seconds(
        [&] {
            // Opening the file and reading the page count towards the time; writing a PNG does
            // not, unlike in the columns before.
            PDF::PDFDoc doc{UString(path.c_str())};
            PDF::ElementReader reader;
            reader.Begin(doc.GetPage(1));
            PDF::RenderPage engine;
            engine.SetOption("threads", threads);
            // The matrix turns the page over, as PDF counts upwards from the bottom and the rows
            // of the buffer go down: a height of 792 lands in row 0.
            engine.Render({
                .target = PDF::PixelBuffer::Over(pixels.data(), width, height, 0, 4),
                .reader = &reader,
                .device_mtx = {scale,             0, 0, -scale, 0, e_height * scale},
                .page_rect = {0, 0,  e_width,   e_height       }
            });
        },
        1);
    std::printf(" %7.1f ms", seconds * 1000);
}

}  // namespace

int main(int argc, char** argv) {
    const Test::TempFolder output;
    const std::string wanted = argc > 1 ? argv[1] : "", folder = argc > 2 ? argv[2] : output.GetPath();
    std::setbuf(stdout, nullptr);
    Corvix::Initialize();

    std::printf("%-19s%19s%19s%19s   engine with 1, 2, 4 threads\n", "page, dpi", "render", "mutool", "pdftoppm");
    for (const auto& page : pages) {
        // Without an argument `wanted` is empty, and every name begins with that.
        if (!page.name.starts_with(wanted))
            continue;
        const std::string name(page.name), path = folder + "/" + name + ".pdf";
        InChild([&] { std::ofstream(path, std::ios::binary) << page.make(); });
        for (const int dpi : page.is_common ? std::vector{72, 150, 300} : std::vector{150}) {
            const std::string resolution = std::to_string(dpi);
            std::printf("%-15s %3d", name.c_str(), dpi);
            TimeProgram({Test::SamplePath("render"), "--dpi", resolution, "--out", output.GetPath(), path}, 1);
            TimeProgram({"timeout", "3", "mutool", "draw", "-r", resolution, "-o", output / "mutool.png", path}, 1);
            TimeProgram({"timeout", "1", "pdftoppm", "-r", resolution, "-png", path, output / "pdftoppm"}, 1);
            // More threads are tried only for "masked" and "scan"; other rows end after the first
            // time. Each run has a process of its own, so it gains nothing from what an earlier
            // one loaded.
            for (const int threads : {1, 2, 4})
                if (threads == 1 || name == "masked" || name == "scan")
                    InChild([&] { TimeEngine(path, dpi, threads); });
            std::printf("\n");
        }
    }
}
