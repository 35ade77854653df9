#include <sys/stat.h>

#include "PDF/Annot.h"
#include "PDF/Highlights.h"
#include "PDF/TextExtractor.h"
#include "Support/Expect.h"
#include "Support/Run.h"
#include "Support/TextDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using Entries = std::set<Highlights::Highlight>;

Entries Load(const std::string& argument) {
    Highlights highlights;
    highlights.Load(UString::FromUtf8(argument));
    return highlights.GetEntries();
}

TEST(Highlights, SavesAndLoads) {
    const TempFolder folder;
    Highlights highlights;
    for (const Highlights::Highlight& entry : {
             Highlights::Highlight{2, 0, 10},
             {1, 5, 3 },
             {0, 1, 1 },
             {1, 5, 3 }
    })
        highlights.Add(entry);
    highlights.Save(UString::FromUtf8(folder / "hits.xml"));

    const std::string text = ReadFile(folder / "hits.xml");
    EXPECT_EQ(text,
              "<XML>\n<Body units=characters version=2>\n<Highlight>\n<loc pg=0 pos=5 len=3>\n<loc pg=1 pos=0 len=10>\n"
              "</Highlight>\n</Body>\n</XML>");
    const Entries expected = {
        {1, 5, 3 },
        {2, 0, 10}
    };
    EXPECT_EQ(Load(folder / "hits.xml"), expected);
    EXPECT_EQ(Load(text), expected);
    EXPECT_FAILS(highlights.Save(UString::FromUtf8(folder / "missing/hits.xml")), "");

    mkfifo((folder / "pipe").c_str(), 0600);
    EXPECT_EQ(Load(folder / "pipe"), Entries());
}

TEST(Highlights, SkipsWhatItCannotRead) {
    const std::pair<std::string, Entries> cases[] = {
        {"<Body units = chars><loc length = 2 pg=1>",                    {{2, 0, 2}}            },
        {"<loc pos=1 len=1><loc pg=-1 len=1><loc pg=0 pos=-4><loc pg=7", {{1, 0, 0}}            },
        {"<loc pg=0></Highlight><loc pg=1>",                             {{1, 0, 0}}            },
        {"<loc pg=0 pos=1 len=99999999999999999999>",                    {{1, 1, INT32_MAX - 1}}},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(Load(text), expected) << text;
    EXPECT_FAILS(Load("<Body units=words>"), "units must be 'characters'");
}

TEST(Highlights, CoverTheirCharactersLineByLine) {
    const auto doc = MakeTextDoc({Lines("an o\1ce\nor two")});
    Highlights highlights;
    for (const Highlights::Highlight& entry : {
             Highlights::Highlight{1, 3,  INT32_MAX},
             {1, -1, 9        },
             {1, 0,  0        },
             {2, 0,  9        }
    })
        highlights.Add(entry);

    const std::vector<Highlights::Run> runs = highlights.GetRuns(*doc);
    ASSERT_EQ(runs.size(), 2u);
    EXPECT_EQ(runs[0].text, UString("office"));
    EXPECT_NEAR(runs[0].quad.p1.x, 28, 1);
    EXPECT_NEAR(runs[0].quad.p3.x, 52, 1);
}

TEST(AddHighlights, LeavesTheTextReadableUnderCyan) {
    const auto doc = MakeTextDoc({Lines("plain marked\nmarked plain")});
    doc->AddHighlights("<loc pg=0 pos=6 len=12>");
    const Page page = doc->GetPage(1);
    ASSERT_EQ(page.GetNumAnnots(), 2u);
    const Annot first(page.GetAnnot(0));
    EXPECT_EQ(first.GetSDFObj()->GetValue("QuadPoints")->Size(), 16u);
    EXPECT_EQ(Rect(first.GetAppearance()->GetValue("BBox")), first.GetRect());
    TextExtractor extractor;
    extractor.Begin(page);
    EXPECT_EQ(extractor.GetTextUnderAnnot(first), UString("marked "));

    const TempFolder folder;
    const std::string path = SaveIn(folder, *doc);
    EXPECT_EQ(RunProgram({"qpdf", "--check", path}).status, 0);
    const std::string picture =
        RunProgram({"pdftoppm", "-r", "720", "-x", "480", "-y", "975", "-W", "300", "-H", "1", path}).output;
    std::set<std::string> colors;
    for (size_t i = picture.size() - 900; i < picture.size(); i += 3)
        colors.insert(picture.substr(i, 3));
    EXPECT_TRUE(colors.contains({'\0', '\xFF', '\xFF'}));
    EXPECT_TRUE(colors.contains({'\0', '\0', '\0'}));
    EXPECT_FALSE(colors.contains("\xFF\xFF\xFF"));
}

}  // namespace
}  // namespace vnx::PDF
