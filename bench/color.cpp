// Converts the samples of images in several colour spaces, on one core and on eight; then uses 500 colour spaces that
// each carry the same profile, and draws a page of 10,000 Coons patches.
//
//     cmake --build --preset release --target bench_color && build/release/bench/color

#include <lcms2.h>

#include <cmath>
#include <cstdio>
#include <random>

#include "Common/Fractions.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Color/CMS/BuiltInProfiles.h"
#include "PDF/Color/ColorFormulas.h"
#include "PDF/Color/ColorManagement.h"
#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Corvix.h"
#include "PDF/ElementReader.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/SampleConverters.h"
#include "PDF/PDFDoc.h"
#include "PDF/Page.h"
#include "PDF/Render/PDFAGG/RenderPage.h"
#include "Support/MakeSDFDoc.h"
#include "Timing.h"

namespace {

using namespace vnx;
using PDF::Color::DeviceModel;

// 5.1 million pixels, which each thread converts in full.
constexpr int e_width = 5100, e_height = 1000;
constexpr int e_threads = 8;

// The generator starts from its default seed in each call, so the bytes are the same in each run
// of the program and results can be compared.
std::string RandomBytes(size_t size) {
    std::mt19937 numbers;
    std::string bytes(size, 0);
    for (char& byte : bytes)
        byte = static_cast<char>(numbers());
    return bytes;
}

std::string Profile() { return Test::AsText(CMS::GetBuiltInProfile(DeviceModel::e_rgb)->GetData()); }

// Each thread does the whole work, so the pixels are multiplied by the number of threads: eight
// threads that take 0.1 s for 5.1 Mpixel each show 408.
template <class Work>
void PrintRate(Work work, int threads = 1) {
    const double seconds = Bench::Seconds([&] { Bench::OnThreads(threads, [&](int) { work(); }); });
    std::printf(" %10.0f", 1e-6 * e_width * e_height * threads / seconds);
}

/// `samples` are noise, in which no pixel repeats its neighbour. `plain_row` does the same job without us.
template <class PlainRow = std::nullptr_t>
void TimeImage(const char* what, const PDF::ColorSpace& space, int bits, PlainRow plain_row = nullptr) {
    const PDF::ImageGeometry geometry(e_width, e_height, space.GetComponentNum(), bits);
    const std::string samples = RandomBytes(geometry.GetDataSize());
    const auto convert = [&] {
        // Reading rows uses the converter up, so each call makes its own. That also lets eight
        // threads convert at once: they share only `samples` and `space`.
        PDF::Image2RGB converter({.width = e_width,
                                  .height = e_height,
                                  .bits_per_component = bits,
                                  .components = space.GetComponentNum(),
                                  .color_space = space,
                                  .data = std::make_unique<Filters::ExtBufInputFilter>(Test::AsBytes(samples))});
        for (std::vector<uint8_t> row(3 * e_width); converter.ReadRow(row.data());) {
        }
    };
    std::printf("%-28s", what);
    PrintRate(convert);
    PrintRate(convert, e_threads);
    // Without a plain row the last column stays empty, and this block isn't even compiled, as a
    // null pointer can't be called.
    if constexpr (!std::is_null_pointer_v<PlainRow>) {
        // The buffer is shared by all calls of the lambda below, which therefore has to stay on
        // one thread.
        std::vector<uint8_t> row(3 * e_width);
        PrintRate([&] {
            for (int y = 0; y < e_height; ++y)
                plain_row(&Test::AsBytes(samples)[y * geometry.GetRowBytes()], row.data());
        });
    }
    std::printf("\n");
}

void TimeImages() {
    const std::string palette = RandomBytes(768), profile = Profile();
    // Objects are numbered from 1 in this order, and the calls of `space` below and the references
    // in the texts depend on it: 5 is the profile, 6 the palette and 7 the calculator function.
    // The function turns a b c d into d + .2a, a, c and .9b, and adds .1 to the last if it is
    // above .5. For 1 .5 0 .5 that is .7 1 0 .45.
    const auto doc = Test::MakeSDFDoc({
        "/Type /Catalog",
        "[/Indexed /DeviceRGB 255 6 0 R]",
        "[/Separation /Gold /DeviceCMYK <</FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0 0] /C1 [0 .3 1 .1]>>]",
        "[/DeviceN [/A /B /C /D] /DeviceCMYK 7 0 R]",
        Test::Stream("/N 3", profile),
        Test::Stream("", palette),
        Test::Stream("/FunctionType 4 /Domain [0 1 0 1 0 1 0 1] /Range [0 1 0 1 0 1 0 1]",
                     "{ 3 index .2 mul add 4 1 roll exch .9 mul dup .5 gt { .1 add } if }"),
    });
    const auto space = [&](int number) { return PDF::ColorSpace(doc->GetObj(number)); };

    std::printf("%-28s %10s %10s %10s\n", "Mpixel/s to RGB", "1 core", "8 cores", "plain");
    TimeImage("CMYK", PDF::ColorSpace::CreateDeviceCMYK(), 8, [](const uint8_t* in, uint8_t* out) {
        for (int x = 0; x < e_width; ++x, in += 4) {
            // Converted in place: four components go in, and the first three places then hold red,
            // green and blue.
            double color[] = {in[0] / 255.0, in[1] / 255.0, in[2] / 255.0, in[3] / 255.0};
            PDF::Color::CMYKToRGB(color, color);
            out = std::transform(color, color + 3, out, TruncateToByte);
        }
    });
    // The palette has 256 entries of three bytes, so each possible sample is a valid index.
    TimeImage("Indexed", space(2), 8, [&](const uint8_t* in, uint8_t* out) {
        for (int x = 0; x < e_width; ++x)
            out = std::copy_n(&palette[3 * in[x]], 3, out);
    });
    TimeImage("Separation", space(3), 8);
    TimeImage("DeviceN with a calculator", space(4), 8);
    TimeImage("1 bit", PDF::ColorSpace::CreateDeviceGray(), 1);
    TimeImage("RGB of 16 bits", PDF::ColorSpace::CreateDeviceRGB(), 16);

    // Colour management is a global switch. It is on for the ICC image alone, and off again at the
    // end, so that the other images are timed without it.
    CMS::SetColorManagement(true);
    const cmsHPROFILE handle = cmsOpenProfileFromMem(profile.data(), profile.size());
    // The same profile stands on both sides, and the transform is made once, outside the timing.
    // The plain column thus shows what lcms2 needs for the pixels alone.
    const cmsHTRANSFORM direct = cmsCreateTransform(handle, TYPE_RGB_8, handle, TYPE_RGB_8, INTENT_PERCEPTUAL, 0);
    TimeImage("ICC RGB", space(5), 8,
              [&](const uint8_t* in, uint8_t* out) { cmsDoTransform(direct, in, out, e_width); });
    cmsDeleteTransform(direct);
    cmsCloseProfile(handle);
    CMS::SetColorManagement(false);
}

void TimeProfiles() {
    constexpr int e_count = 500;
    std::vector<std::string> objects(1 + e_count, Test::Stream("/N 3", Profile()));
    // The vector was filled with copies of the profile. The first gives way to the catalog, so the
    // profiles are objects 2 to 501, which is why `convert` asks for 2 + i.
    objects[0] = "/Type /Catalog";
    const auto doc = Test::MakeSDFDoc(objects);

    CMS::SetColorManagement(true);
    const auto convert = [&] {
        PDF::ColorPt color;
        for (int i = 0; i < e_count; ++i)
            PDF::ColorSpace(doc->GetObj(2 + i)).Convert2RGB(color, color);
    };
    // Run once, so that the time is that of the first use of each colour space.
    const double seconds = Bench::Seconds(convert, 1);
    std::printf("%d copies of a profile: %.1f ms, peak %.0f MB\n", e_count, 1000 * seconds, Bench::PeakMegabytes());
    CMS::SetColorManagement(false);
}

/// Wavy patches with random colours at their corners.
std::string MakePatches(int per_side) {
    // How far along the 3 by 3 grid of a patch each of its 12 outline points lies. The same table
    // read three places further gives the other direction: the points go from (0, 0) over (0, 1)
    // to (0, 3), then to (3, 3), (3, 0) and back.
    constexpr int e_outline_u[] = {0, 0, 0, 0, 1, 2, 3, 3, 3, 3, 2, 1};
    // Four corners with three components of one byte.
    constexpr size_t e_color_bytes = 12;
    const std::string colors = RandomBytes(per_side * per_side * e_color_bytes);
    std::string data;
    for (int patch = 0; patch < per_side * per_side; ++patch) {
        // Flag 0 starts a patch that shares nothing with the one before, so all 12 points and four
        // colours follow.
        data += '\0';
        for (int i = 0; i < 12; ++i) {
            // Patches lie three steps apart, so the last points of one are the first of its
            // neighbour. The waves depend only on u and v, which makes common edges coincide
            // without gaps.
            const int u = patch % per_side * 3 + e_outline_u[i], v = patch / per_side * 3 + e_outline_u[(i + 3) % 12];
            for (const double position : {u + 0.6 * std::sin(v), v + 0.6 * std::cos(u)}) {
                // Waves reach 0.6 beyond the grid. Adding 1 and dividing by the side plus 2 keeps
                // the value within 16 bits: with 100 patches per side, position 0 becomes 65535 /
                // 302 = 217.
                const int value = static_cast<int>((position + 1) / (3 * per_side + 2) * 65535);
                // The high byte comes first, as PDF wants it: 217 is written as 00 D9.
                data += {static_cast<char>(value >> 8), static_cast<char>(value)};
            }
        }
        data += colors.substr(patch * e_color_bytes, e_color_bytes);
    }
    return Test::Stream(
        "/ShadingType 6 /ColorSpace /DeviceRGB /BitsPerCoordinate 16 /BitsPerComponent 8 /BitsPerFlag 8 "
        "/Decode [0 100 0 100 0 1 0 1 0 1]",
        data);
}

void TimePatches() {
    constexpr int e_side = 1200;
    const std::string file = Test::MakeFile(Test::OnePage("/S sh", "/Shading <</S 5 0 R>>", {MakePatches(100)}));
    PDF::PDFDoc doc(Test::AsBytes(file));
    std::vector<uint8_t> pixels(e_side * e_side * 4, 255);

    const auto time = [&](const char* what, double scale, double shift) {
        const auto draw = [&] {
            PDF::ElementReader reader;
            reader.Begin(doc.GetPage(1));
            // The negative scale turns the page over, since y grows upwards in PDF and downwards
            // in the pixels. At scale 12 the 100 units fill the 1200 pixels exactly. At 48 the
            // page is 4800 pixels wide, and only a part near its upper left corner is drawn.
            PDF::RenderPage().Render({.target = PDF::PixelBuffer::Over(pixels.data(), e_side, e_side, 0, 4),
                                      .reader = &reader,
                                      .device_mtx = Common::Matrix2D(scale, 0, 0, -scale, shift, 100 * scale),
                                      .page_rect = CommonRect(0, 0, 100, 100)});
        };
        const double seconds = Bench::Seconds(draw, 1);
        std::printf("10,000 patches, %s: %.0f ms, peak %.0f MB\n", what, 1000 * seconds, Bench::PeakMegabytes());
    };
    // All three calls draw from the same open document, so the later ones can profit from work
    // that the first has left there. Another order would change what is measured.
    time("first", 12, 0);
    time("panned", 12, -100);
    time("zoomed", 48, -100);
}

}  // namespace

int main() {
    Corvix::Initialize();
    TimeProfiles();  // the smallest first: the peak of memory never falls
    TimePatches();
    TimeImages();
}
