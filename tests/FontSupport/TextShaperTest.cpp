#include <sys/resource.h>

#include <filesystem>

#include "Common/Limits.h"
#include "FontSupport/TextShaper.h"
#include "Support/Expect.h"
#include "Support/Files.h"
#include "Support/TestFonts.h"

namespace vnx {
namespace {

using namespace Test;

/// From the face's units to fortieths of a point.
constexpr double e_scale = 1.0 / 16;

TEST(FreeTypeLibrary, OpensEachFileOnce) {
    FT::FreeTypeLibrary library;
    FT::FreeTypeFace* face = library.LoadFileFace(FontPath("DejaVu Sans"), "one");
    EXPECT_EQ(library.LoadFileFace(FontPath("DejaVu Sans"), "two"), face);
    EXPECT_EQ(library.FindFace("one"), face);
    EXPECT_EQ(library.FindFace("three"), nullptr);
    EXPECT_EQ(face->GetPostScriptName(), "DejaVuSans");
    EXPECT_EQ(face->GetGlyphWidth(60000), 0);

    EXPECT_FAILS(library.GetMemoryFace({}, "empty"), "Error loading font file ");
    // clang-format off
    EXPECT_FAILS(library.GetMemoryFace(AsBytes(MakeTrueType({{1, 0, {}}})), "mac"),
                 "Unable to select UC2 or symbol Charmap");
    // clang-format on
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // these end a program that lacks memory
TEST(FreeTypeLibrary, AFontThatMemoryIsTooShortForIsNotMissing) {
    constexpr rlim_t size = Common::Limits::e_max_font_bytes;
    const TempFolder folder;
    const std::string path = folder.Write("large.ttf", ReadFile(FontPath("DejaVu Sans")));
    std::filesystem::resize_file(path, size);

    FT::FreeTypeLibrary library;
    rlimit old_limit;
    getrlimit(RLIMIT_AS, &old_limit);
    const rlimit limit{size, old_limit.rlim_max};
    setrlimit(RLIMIT_AS, &limit);
    EXPECT_FAILS(library.OpenFileFace(path, 0), "not enough memory");
    setrlimit(RLIMIT_AS, &old_limit);
    EXPECT_TRUE(library.OpenFileFace(path, 0));

    const std::string film = folder.Write("film.mp4", "ftyp");
    std::filesystem::resize_file(film, 1000 * size);
    EXPECT_FALSE(library.OpenFileFace(film, 0));
}
#endif

TEST(TextShaper, NeitherJoinsNorKerns) {
    FT::FreeTypeLibrary library;
    FT::FreeTypeFace& face = *library.LoadFileFace(FontPath("DejaVu Sans"), "");
    face.SetCharSize(25 * 64, 25 * 64);  // an em of 1000 fortieths
    TextShaper shaper;
    const auto glyphs = shaper.Shape("AVfi", face.GetShaperFont(), e_scale);
    ASSERT_EQ(glyphs.size(), 4u);
    EXPECT_EQ(glyphs[1].glyph, face.GetGlyphIndex('V'));
    EXPECT_EQ(glyphs[1].x, 684);
}

TEST(TextShaper, TakesEachByteOfASymbolFontForAGlyph) {
    // clang-format off
    const std::string program = MakeTrueType({{3, 0, {{0xF0C3, 36}, {0xF0A4, 37}}}});
    // clang-format on
    FT::FreeTypeLibrary library;
    FT::FreeTypeFace& face = *library.GetMemoryFace(AsBytes(program), "");
    face.SetCharSize(25 * 64, 25 * 64);
    TextShaper shaper;
    const auto glyphs = shaper.Shape("ä", face.GetShaperFont(), e_scale);
    ASSERT_EQ(glyphs.size(), 2u);
    EXPECT_EQ(std::pair(glyphs[1].glyph, glyphs[1].x), std::pair(37u, 684));
}

}  // namespace
}  // namespace vnx
