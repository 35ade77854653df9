// Glyph outlines per second, with 1 and 8 threads, and what the first use of a font costs.
// Run: cmake --build build/release --target bench_glyphs && build/release/bench/glyphs

#include <cstdio>

#include "PDF/Corvix.h"
#include "PDF/Font/Font.h"
#include "PDF/PDFDoc.h"
#include "PDF/PathData.h"
#include "Platform/SystemFonts.h"
#include "SDF/SDFDoc.h"
#include "Timing.h"

namespace {

using namespace vnx;
using PDF::Font;

// Measures how fast glyph outlines are delivered for four kinds of font. Each measurement makes a
// document and a font of its own, then asks for the outlines of lower-case letters. Two short runs
// in a row show how much cheaper the second document is than the first; the long runs give the
// rate for one thread and for eight. The peak memory printed last covers all kinds together.
constexpr int e_glyphs = 200'000;

// The result is used at once, so the family has to be installed.
UString PathOf(const char* family) {
    return UString::FromUtf8(Platform::SystemFonts::FindFamily(family, 400, false)->path);
}

// There is no font program in this dictionary, only the Japan1 collection, so the outlines must
// come from a substitute. In the Shift JIS encoding the letters 'a' to 'z' are single bytes.
Font MakeJapanese(SDF::SDFDoc& doc) {
    SDF::Obj* font = doc.CreateIndirectDict();
    font->PutName("Subtype", "Type0");
    font->PutName("Encoding", "90ms-RKSJ-H");
    SDF::Obj* descendant = font->PutArray("DescendantFonts")->PushBackDict();
    descendant->PutName("Subtype", "CIDFontType0");
    SDF::Obj* collection = descendant->PutDict("CIDSystemInfo");
    collection->PutString("Registry", "Adobe");
    collection->PutString("Ordering", "Japan1");
    return Font(font);
}

const struct {
    const char* name;
    Font (*make)(SDF::SDFDoc&);
} kinds[] = {
    {"standard",            [](SDF::SDFDoc& doc) { return Font::Create(doc, Font::e_times_roman); }              },
    {"Japanese substitute", MakeJapanese                                                                         },
    {"embedded Type 1",     [](SDF::SDFDoc& doc) { return Font::Create(doc, Font::e_times_roman, true); }        },
    {"embedded TrueType",   [](SDF::SDFDoc& doc) { return Font::CreateTrueTypeFont(doc, PathOf("DejaVu Sans")); }},
};

void DrawGlyphs(const Font& font, int count) {
    PDF::PathData path;
    // A count of 26 asks for each letter once; 200,000 asks for each about 7,692 times.
    for (int i = 0; i < count; ++i)
        font.GetGlyphPath('a' + i % 26, path.operators, path.points, false);
}

}  // namespace

int main() {
    Corvix::Initialize();
    for (const auto& kind : kinds) {
        const auto draw = [&](int count) {
            // Local to the call, so that each of the eight threads draws with its own document and
            // font.
            const PDF::PDFDoc doc;
            DrawGlyphs(kind.make(doc.GetSDFDoc()), count);
        };
        const double first = Bench::Seconds([&] { draw(26); }, 1);
        const double again = Bench::Seconds([&] { draw(26); }, 1);
        const double one = Bench::Seconds([&] { draw(e_glyphs); });
        const double eight = Bench::Seconds([&] { Bench::OnThreads(8, [&](int) { draw(e_glyphs); }); });
        // Eight threads draw eight times as many glyphs. If they need the same time as one thread,
        // the factor is 8.0; if they need twice as long, it is 4.0.
        std::printf("%-20s first document %5.2f ms, second %5.2f ms; %5.2f M glyphs/s, 8 threads %.1f times that\n",
                    kind.name, first * 1e3, again * 1e3, e_glyphs / one / 1e6, 8 * one / eight);
    }
    std::printf("peak memory %.0f MB\n", Bench::PeakMegabytes());
}
