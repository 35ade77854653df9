// Draws six kinds of page with the render sample, mutool and pdftoppm, each as a whole process that writes a PNG file,
// and then times the engine alone.
//
//     cmake --build --preset release --target render bench_render && build/release/bench/render [FOLDER]
//
// With FOLDER the pages are left there.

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

constexpr int e_width = 612, e_height = 792;

/// From 0 to `limit`, in hundredths; the same numbers in every run.
double Random(double limit) {
    static std::mt19937 numbers;
    return numbers() % static_cast<unsigned>(limit * 100) / 100.0;
}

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
    for (int line = 0; line < 68; ++line) {
        content += line % 9 == 0 ? "/B 9 Tf [" : "/R 9 Tf [";
        for (int word = 0; word < 22; ++word) {
            content += '(';
            for (int letters = 2 + static_cast<int>(Random(7)); letters > 0; --letters)
                content += "eeeettaaooiinnsshrdlcumwfgypbvkTAS,."[static_cast<int>(Random(36))];
            content += Line(")", -200 - Random(100));
        }
        content += "] TJ T*\n";
    }
    return Page(content + "ET",
                "/Font <</R <</Type /Font /Subtype /Type1 /BaseFont /Times-Roman>> "
                "/B <</Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold>> >>");
}

std::string MakeMap() {
    std::string content = "306 9 m 700 9 700 783 306 783 c -88 783 -88 9 306 9 c W n 0.3 w\n";
    for (int path = 0; path < 10'000; ++path) {
        const bool is_area = path % 3 == 0;
        double x = Random(e_width), y = Random(e_height), direction = Random(6.28);
        content += Line(Random(1), Random(1), Random(1), is_area ? "rg" : "RG", x, y, "m");
        for (int segment = 0; segment < 50; ++segment) {
            direction += Random(0.8) - (is_area ? 0.27 : 0.4);
            content += Line(x += std::cos(direction), y += std::sin(direction), "l");
        }
        content += is_area ? "f\n" : "S\n";
    }
    return Page(content, "");
}

std::string MakeSlide() {
    std::string content = Line("0.9 0.95 1 rg 0 0", e_width, e_height, "re f"), names;
    std::vector<std::string> groups;
    for (int i = 0; i < 200; ++i) {
        const std::string name = "/G" + std::to_string(i);
        content +=
            Line("q", i % 5 == 0 ? "/Shade" : "/Fade", "gs 1 0 0 1", Random(480), Random(700), "cm", name, "Do Q");
        names += Line(name, i + 5, "0 R");
        groups.push_back(Test::Stream(
            Line("/Subtype /Form /BBox [-9 -9 150 110] /Group <</S /Transparency /I", i % 2 ? "true" : "false", ">>"),
            Line(Random(1), Random(1), Random(1), "rg 0 0 120 80 re f 1 g 20 20 m 20 90 130 90 130 20 c B")));
    }
    return Page(content, "/ExtGState <</Fade <</ca 0.7>> /Shade <</BM /Multiply>> >> /XObject <<" + names + ">>",
                groups);
}

std::string MakePhoto() {
    constexpr int width = 4000, height = 6000;
    std::vector<uint8_t> colors, alphas;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            for (const int value : {x / 20, y / 30, (x / 90 + y / 70) % 2 * 150})
                colors.push_back(value + (x * 7 + y * 13) % 23);
            alphas.push_back(std::min(255, (x + y) / 20));
        }
    }
    Filters::MemoryFilter samples(colors), jpeg;
    Filters::FilterReader reader(samples);
    Filters::JPEG::JPEGCompress(jpeg, reader, height, width, 3 * width, Filters::JPEG::e_rgb);

    const std::string image = Line("/Subtype /Image /BitsPerComponent 8 /Width", width, "/Height", height);
    return Page(
        Line(e_width, "0 0", e_height, "0 0 cm /I Do"), "/XObject <</I 5 0 R>>",
        {Test::Stream(image + "/ColorSpace /DeviceRGB /Filter /DCTDecode /SMask 6 0 R", Test::AsText(jpeg.GetData())),
         Test::Stream(image + "/ColorSpace /DeviceGray /Filter /FlateDecode",
                      Test::AsText(Filters::FlateCompress(alphas)))});
}

/// One bit for each pixel, at 600 dpi.
std::string MakeScan() {
    constexpr int row_bytes = 638, height = 6600;
    std::string bits(row_bytes * height, '\xFF');
    for (int line = 300; line < height - 300; line += 100)
        for (int x = 40; x < row_bytes - 40; ++x)
            for (int y = line + static_cast<int>(Random(60)); y < line + 55; ++y)
                bits[y * row_bytes + x] = static_cast<char>(0xF0 >> x % 5);
    return Page(Line(e_width, "0 0", e_height, "0 0 cm /I Do"), "/XObject <</I 5 0 R>>",
                {Test::Stream("/Subtype /Image /BitsPerComponent 1 /Width 5100 /Height 6600 /ColorSpace /DeviceGray "
                              "/Filter /FlateDecode",
                              Test::AsText(Filters::FlateCompress(Test::AsBytes(bits))))});
}

std::string MakeMesh() {
    constexpr int cells = 16;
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
            const int u = patch % cells * 3 + i, v = patch / cells * 3 + j;
            for (const double position : {u + 0.6 * std::sin(v), v + 0.6 * std::cos(u)}) {
                const int value = static_cast<int>((position + 1) * 1300);
                data += {static_cast<char>(value >> 8), static_cast<char>(value)};
            }
        }
        for (int i = 0; i < 12; ++i)
            data += static_cast<char>(static_cast<int>(Random(256)));
    }
    return Page("/S sh", "/Shading <</S 5 0 R>>",
                {Test::Stream(Line("/ShadingType 6 /ColorSpace /DeviceRGB /BitsPerCoordinate 16 /BitsPerComponent 8 "
                                   "/BitsPerFlag 8 /Decode [0",
                                   e_width, 0, e_height, "0 1 0 1 0 1]"),
                              data)});
}

constexpr struct {
    const char* name;
    std::string (*make)();
} pages[] = {
    {"text",  MakeText },
    {"map",   MakeMap  },
    {"slide", MakeSlide},
    {"photo", MakePhoto},
    {"scan",  MakeScan },
    {"mesh",  MakeMesh }
};

void TimeEngine(const std::string& path, int dpi, int threads) {
    const double scale = dpi / 72.0;
    const int width = e_width * dpi / 72, height = e_height * dpi / 72;
    std::vector<uint8_t> pixels(static_cast<size_t>(width) * height * 4, 255);
    const double seconds = Bench::Seconds([&] {
        PDF::PDFDoc doc{UString(path.c_str())};
        PDF::ElementReader reader;
        reader.Begin(doc.GetPage(1));
        PDF::RenderPage engine;
        engine.SetOption("threads", threads);
        engine.Render({
            .target = PDF::PixelBuffer::Over(pixels.data(), width, height, 0, 4),
            .reader = &reader,
            .device_mtx = {scale,             0, 0, -scale, 0, e_height * scale},
            .page_rect = {0, 0,  e_width,   e_height       }
        });
    });
    std::printf(" %7.1f ms", seconds * 1000);
}

}  // namespace

int main(int argc, char** argv) {
    const Test::TempFolder output;
    const std::string folder = argc > 1 ? argv[1] : output.GetPath();
    std::setbuf(stdout, nullptr);
    Corvix::Initialize();

    std::printf("%-10s%19s%19s%19s   engine with 1, 2, 4 threads\n", "page, dpi", "render", "mutool", "pdftoppm");
    for (const auto& page : pages) {
        const std::string path = folder + "/" + page.name + ".pdf";
        InChild([&] { std::ofstream(path, std::ios::binary) << page.make(); });
        for (const int dpi : {72, 150, 300}) {
            const std::string resolution = std::to_string(dpi);
            std::printf("%-6s %3d", page.name, dpi);
            TimeProgram({Test::SamplePath("render"), "--dpi", resolution, "--out", output.GetPath(), path});
            TimeProgram({"mutool", "draw", "-r", resolution, "-o", output / "mutool.png", path});
            TimeProgram({"pdftoppm", "-r", resolution, "-png", path, output / "pdftoppm"});
            for (const int threads : {1, 2, 4})
                if (threads == 1 || page.make == MakePhoto || page.make == MakeScan)
                    InChild([&] { TimeEngine(path, dpi, threads); });
            std::printf("\n");
        }
    }
}
