#include <gtest/gtest.h>

#include <mutex>
#include <thread>

#include "Common/NumberText.h"
#include "Filters/FilterReader.h"
#include "Filters/JPEGCompress.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/DispCache/DispCache.h"
#include "PDF/DispCache/HybridReader.h"
#include "PDF/Render/BuiltInRasterizer.h"
#include "Platform/FileSystem.h"
#include "Support/MakeDoc.h"
#include "Support/Repeated.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace Test;

/// What tells one reading from another: each element's kind, box and line width, and each error.
std::string Trace(IPDFElementReader& reader) {
    std::string trace;
    for (;;) {
        try {
            const Element* element = reader.Next();
            if (!element)
                return trace;
            CommonRect box;
            element->GetBBox(box);
            for (const double value :
                 {double(element->GetType()), box.x1, box.y2, element->GetGState()->GetLineWidth()})
                trace += Common::DoubleToAscii(std::round(value * 100)) + ' ';
            if (element->GetType() == Element::e_form) {
                reader.FormBegin();
                trace += '(' + Trace(reader) + ')';
                reader.End();
            }
        } catch (const Common::Exception& error) {
            trace += error.what();
        }
    }
}

template <class Reader>
std::string TracePage(const PDFDoc& doc, int number = 1) {
    Reader reader;
    reader.Begin(doc.GetPage(number));
    return Trace(reader);
}

const std::string many_paths = Repeated("1 2 m 3 4 l S 0.5 0 0 1 2 3 cm 2 0 0 1 0 0 cm ", 4000);

/// Form /B borrows its /G from whoever draws it; form /A has one of its own, and draws /B and itself.
std::unique_ptr<PDFDoc> MakeNested(const std::string& content) {
    const std::string form = "/Subtype /Form /BBox [0 0 99 99]";
    return MakeDoc(OnePage(
        content,
        "/XObject <</A 5 0 R /B 6 0 R /I 7 0 R /Bad 9 0 R>> /ExtGState <</G <</LW 3>> >> /Pattern <</P 8 0 R>>"
        "/Font <</F <</Subtype /Type1 /BaseFont /Helvetica>> >>",
        {Stream(form + "/Resources <</ExtGState <</G <</LW 7>> >> >>", "/B Do /A Do"),
         Stream(form, "/G gs 9 9 m 50 50 l S"),
         Stream("/Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB", "abc"),
         Stream("/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 8 8] /XStep 8 /YStep 8", "1 0 0 rg 0 0 4 4 re f"),
         Stream(form + "/Filter /Nonsense", "")}));
}

const std::string everything =
    "/B Do /A Do /B Do q 20 0 0 20 70 70 cm /I Do Q /Pattern cs /P scn 0 60 32 32 re f [/CalGray <<>>] CS"
    "[1 2 3 4 5 6 7 8 9 1 2 3 4 5 6 7] 0 d /T <</MCID 1>> BDC BT /F 12 Tf 0 g [(a) -500 (bc)] TJ 1 2 (d) \" ET EMC "
    "q 9 0 0 9 60 5 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI Q";

std::vector<uint8_t> Draw(IPDFElementReader& reader, const PDFDoc& doc) {
    std::vector<uint8_t> pixels(100 * 100 * 4, 255);
    BuiltInRasterizer().Rasterize({.reader = reader,
                                   .page = doc.GetPage(1),
                                   .job = {.target = PixelBuffer::Over(pixels.data(), 100, 100, 0, 4)}});
    return pixels;
}

TEST(HybridReader, GivesWhatTheParserGivesWhateverBecomesOfTheList) {
    const std::string contents[] = {"", everything, many_paths + ") /Bad Do (x) w" + everything,
                                    many_paths + everything};
    for (const std::string& content : contents) {
        const auto doc = MakeNested(content);
        const std::string expected = TracePage<ElementReaderImpl>(*doc);
        for (const auto& [limit, on_disk] : {
                 std::pair(1 << 30, true), {1 << 30, false},
                     {100'000, false},
                     {1,       true }
        }) {
            DispCache::Enable(doc->GetSDFDoc(), limit, on_disk);
            for (int reading = 0; reading < 2; ++reading)
                EXPECT_TRUE(TracePage<HybridReader>(*doc) == expected) << content.size() << ' ' << limit;
            EXPECT_LE(DispCache::Get(doc->GetSDFDoc())->GetSize(), limit);
        }
    }
}

TEST(HybridReader, DrawsTheSamePictureUntilAnInheritedImageIsReplaced) {
    const auto doc = MakeNested(everything);
    SDF::SDFDoc& objects = doc->GetSDFDoc();
    SDF::Obj* resources = doc->GetPages()->Put("Resources", objects.GetObj(3)->Take("Resources"));
    DispCache::Enable(objects, 1 << 30, true);
    const auto cached = ElementReaderImpl::CreateForDoc(objects);
    ElementReaderImpl plain;

    const std::vector<uint8_t> before = Draw(plain, *doc);
    EXPECT_TRUE(Draw(*cached, *doc) == before && Draw(*cached, *doc) == before);
    EXPECT_TRUE(DispCache::Get(objects)->Contains(doc->GetPage(1)));

    SDF::Obj* image = objects.ImportObj(objects.GetObj(7), false);
    image->SetStreamData(AsBytes("\x01\xFF\x01").data(), 3);
    resources->FindObj("XObject")->Put("I", image);
    EXPECT_TRUE(Draw(*cached, *doc) != before && Draw(*cached, *doc) == Draw(plain, *doc));

    const std::vector<uint8_t> after = Draw(plain, *doc);
    const TempFolder folder;
    EXPECT_EQ(RunProgram({"qpdf", "--check", SaveIn(folder, *doc, SDF::SDFDoc::e_remove_unused)}).status, 0);
    EXPECT_TRUE(Draw(*cached, *doc) == after);
}

TEST(HybridReader, DrawsAnImageThatIsCutShortTheSameEachTime) {
    const std::vector<uint8_t> samples(200 * 200, 90);
    Filters::MemoryFilter input(samples), jpeg;
    Filters::FilterReader reader(input);
    Filters::JPEG::JPEGCompress(jpeg, reader, 200, 200, 200, Filters::JPEG::e_gray);
    const std::string image = "/Subtype /Image /Width 200 /Height 200 /BitsPerComponent 8 /ColorSpace /DeviceGray ";
    for (const std::string& stream : {Stream(image + "/Filter /DCTDecode", AsText(jpeg.GetData().first(500))),
                                      Stream(image, std::string(9999, 'a'))}) {
        const auto doc = MakeDoc(OnePage("100 0 0 100 0 0 cm /I Do", "/XObject <</I 5 0 R>>", {stream}));
        DispCache::Enable(doc->GetSDFDoc(), 1 << 30, true);
        const auto cached = ElementReaderImpl::CreateForDoc(doc->GetSDFDoc());
        const std::vector<uint8_t> first = Draw(*cached, *doc);
        EXPECT_NE(std::ranges::min(first), 255);
        EXPECT_TRUE(Draw(*cached, *doc) == first);
    }
}

TEST(HybridReader, ShowsEachPixelOfAHugeImage) {
    std::string stripes;
    for (int i = 0; i < 3 * 6000; ++i)
        stripes += i % 2 ? "\xFF\xFF\xFF" : std::string(3, 0);
    const auto doc = MakeDoc(OnePage(
        "6000 0 0 6000 0 -5900 cm /I Do", "/XObject <</I 5 0 R>>",
        {Stream("/Subtype /Image /Width 6000 /Height 6000 /BitsPerComponent 8 /ColorSpace /DeviceRGB", stripes)}));
    DispCache::Enable(doc->GetSDFDoc(), 1 << 30, true);
    ElementReaderImpl plain;
    const std::vector<uint8_t> picture = Draw(*ElementReaderImpl::CreateForDoc(doc->GetSDFDoc()), *doc);
    EXPECT_EQ(std::ranges::min(picture), 0);
    EXPECT_TRUE(picture == Draw(plain, *doc));
}

TEST(HybridReader, ParsesWhileAWriterHoldsTheDocumentAndRecordsAfterwards) {
    const auto doc = MakeNested(everything);
    const auto cache = DispCache::Get(doc->GetSDFDoc());
    const std::string expected = TracePage<ElementReaderImpl>(*doc);
    {
        const auto write_lock = cache->Invalidate(doc->GetSDFDoc());
        EXPECT_EQ(TracePage<HybridReader>(*doc), expected);
    }
    const auto interrupted = cache->GetEntry(doc->GetPage(1));
    EXPECT_EQ(interrupted->GetSize(), 0u);
    EXPECT_EQ(TracePage<HybridReader>(*doc), expected);
    EXPECT_GT(cache->GetEntry(doc->GetPage(1))->GetSize(), 0u);
}

TEST(HybridReader, ReadersShareARecordingAndMayLeaveIt) {
    auto doc = MakeNested(many_paths + everything);
    const std::string expected = TracePage<ElementReaderImpl>(*doc);
    HybridReader outlives_document;
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&, i] {
                if (i % 2 == 0)
                    HybridReader().Begin(doc->GetPage(1));
                EXPECT_TRUE(TracePage<HybridReader>(*doc) == expected);
            });
    }
    DispCache::Get(doc->GetSDFDoc())->Clear();
    outlives_document.Begin(doc->GetPage(1));
    doc.reset();
}

TEST(DispCache, EvictsThePagesFarthestAwayAndLeavesNoFiles) {
    const TempFolder folder;
    Platform::SetTempFolder(folder.GetPath());
    std::vector<std::string> objects = {"/Pages 2 0 R", "/Type /Pages /Count 9 /Kids [", Stream("", "0 0 9 9 re f")};
    for (int number = 4; number < 13; ++number) {
        objects[1] += std::to_string(number) + " 0 R ";
        objects.push_back("/Type /Page /Parent 2 0 R /Contents 3 0 R");
    }
    objects[1] += "]";
    {
        const auto doc = MakeDoc(objects);
        DispCache::Enable(doc->GetSDFDoc(), 3 * CacheStorage::e_granularity, true);
        const auto cache = DispCache::Get(doc->GetSDFDoc());
        cache->SetCurrentPage(5);
        for (const int number : {1, 9, 3, 6})
            TracePage<HybridReader>(*doc, number);
        for (const int number : {1, 9, 3, 6})
            EXPECT_EQ(cache->Contains(doc->GetPage(number)), number != 1) << number;
        EXPECT_EQ(Platform::ListFolder(folder / Platform::ListFolder(folder.GetPath()).at(0)).size(), 3u);
    }
    EXPECT_TRUE(Platform::ListFolder(folder.GetPath()).empty());
    Platform::SetTempFolder("");
}

}  // namespace
}  // namespace vnx::PDF
