#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "Filters/BitStream.h"
#include "PDF/Download/PDFLinearHandler.h"
#include "SDF/DocImpl.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/Run.h"

namespace vnx::PDF::Download {
namespace {

using namespace Test;

/// Pages that share a font, with thumbnails on the second and the fourth, an outline and a destination.
std::unique_ptr<PDFDoc> MakeRichDoc() {
    auto doc = MakeNumberedPages("p", 5);
    for (const int page_num : {2, 4}) {
        SDF::Obj* thumb = doc->GetSDFDoc().CreateIndirectStream(AsBytes("abc"));
        thumb->PutNumber("Width", 1);
        doc->GetPage(page_num).GetSDFObj()->Put("Thumb", thumb);
    }
    SDF::Obj* item = doc->GetSDFDoc().CreateIndirectDict();
    item->PutString("Title", "first");
    SDF::Obj* outline = doc->GetSDFDoc().CreateIndirectDict();
    outline->Put("First", item);
    outline->Put("Last", item);
    item->Put("Parent", outline);
    doc->GetRoot()->Put("Outlines", outline);
    return doc;
}

bool Covers(const std::vector<FileRange>& ranges, uint64_t offset) {
    return std::ranges::any_of(ranges, [offset](const FileRange& range) {
        return offset >= range.offset && offset - range.offset < range.length;
    });
}

TEST(PDFLinearHandler, FindsThePagesOfLinearizedFiles) {
    const TempFolder folder;
    const auto original = MakeRichDoc();
    SaveIn(folder, *original);
    ASSERT_EQ(RunProgram({"qpdf", "--linearize", "--object-streams=disable", folder / "saved.pdf", folder / "qpdf.pdf"})
                  .status,
              0);
    ASSERT_EQ(
        RunProgram({"qpdf", "--linearize", "--object-streams=generate", folder / "saved.pdf", folder / "streams.pdf"})
            .status,
        0);
    MakeRichDoc()->Save(UString::FromUtf8(folder / "ours.pdf"), SDF::SDFDoc::e_linearized);

    for (const char* name : {"qpdf.pdf", "streams.pdf", "ours.pdf"}) {
        const PDFDoc doc(UString::FromUtf8(folder / name));
        const auto handler = PDFLinearHandler::Create(doc.GetSDFDoc().GetImpl());
        ASSERT_EQ(handler->GetPageCount(), 5) << name;
        for (int page_num = 1; page_num <= 5; ++page_num) {
            const SDF::Obj* page = doc.GetPage(page_num).GetSDFObj();
            EXPECT_EQ(handler->GetPageObjNum(page_num), page->GetObjNum()) << name;
            const std::vector<FileRange> ranges = handler->GetPageRanges(page_num);
            for (const SDF::Obj* needed : {page, static_cast<const SDF::Obj*>(page->FindObj("Contents"))})
                EXPECT_TRUE(Covers(ranges, needed->GetOffset())) << name << ", page " << page_num;
        }
        const SDF::Obj* outline = doc.GetRoot()->FindObj("Outlines");
        if (outline->GetIndirect()->GetState() == SDF::Indirect::e_in_use) {
            EXPECT_TRUE(Covers({handler->GetOutlineRange()}, outline->GetOffset())) << name;
        }
    }

    const PDFDoc ours(UString::FromUtf8(folder / "ours.pdf"));
    const auto handler = PDFLinearHandler::Create(ours.GetSDFDoc().GetImpl());
    for (int page_num = 1; page_num <= 6; ++page_num) {
        const SDF::Obj* thumb = page_num < 6 ? ours.GetPage(page_num).GetSDFObj()->FindObj("Thumb") : nullptr;
        EXPECT_EQ(handler->GetThumbObjNum(page_num), thumb ? thumb->GetObjNum() : 0);
        EXPECT_EQ(Covers({handler->GetThumbRange(page_num)}, thumb ? thumb->GetOffset() : 0), thumb != nullptr);
    }
}

/// The tables of two pages, with one wrong value.
std::vector<uint8_t> MakeTables(const std::map<std::string, uint32_t>& wrong) {
    std::vector<uint8_t> bytes(200);
    Filters::BitStreamBufWriter writer(bytes.data());
    const auto put = [&](const char* name, uint32_t value, int width) {
        const auto found = wrong.find(name);
        writer.WriteBits(found != wrong.end() ? found->second : value, width);
    };
    put("least objects", 2, 32);
    put("first page", 100, 32);
    put("object width", 0, 16);
    put("least length", 50, 32);
    put("length width", 0, 16);
    put("", 0, 32), put("", 0, 16), put("", 0, 32), put("", 0, 16);
    put("reference width", 32, 16);
    put("identifier width", 0, 16);
    put("", 0, 16), put("", 0, 16);
    put("references", 1, 32), put("", 0, 32);
    // the shared objects, at byte 44
    put("", 0, 32);
    put("shared section", 200, 32);
    put("first page groups", 1, 32);
    put("groups", 2, 32);
    put("", 0, 16);
    put("group length", 10, 32);
    put("", 0, 16);
    return bytes;
}

TEST(PDFLinearHandler, RefusesTablesThatCantBeTrueAndKeepsRangesInTheFile) {
    const PDFLinearHandler::Parameters sound{
        1000, 7, 2, {100,          30},
           {            }
    };
    const PDFLinearHandler::Places places{.shared_objects = 44};
    const PDFLinearHandler handler(sound, MakeTables({}), places);
    EXPECT_EQ(handler.GetPageRanges(1).front().offset, 130) << "the hint stream lies before it";
    EXPECT_EQ(handler.GetPageRanges(1).size(), 2);
    EXPECT_EQ(handler.GetPageRanges(2).front().offset, 180);
    EXPECT_EQ(handler.GetPageObjNum(2), 1);
    EXPECT_TRUE(handler.GetPageRanges(3).empty());

    const struct {
        const char* name;
        uint32_t value;
    } refused[] = {
        {"object width",    33        },
        {"references",      1001      },
        {"reference width", 33        },
        {"groups",          0xFFFFFFFF},
    };
    for (const auto& [name, value] : refused)
        EXPECT_THROW(PDFLinearHandler(sound,
                                      MakeTables({
                                          {name, value}
        }),
                                      places),
                     Common::Exception)
            << name;
    PDFLinearHandler::Parameters many_pages = sound;
    many_pages.page_count = 1001;
    EXPECT_FAILS(PDFLinearHandler(many_pages, MakeTables({}), places), "hint tables are damaged");

    for (const char* name : {"first page", "least length", "shared section", "group length"}) {
        const PDFLinearHandler far(sound,
                                   MakeTables({
                                       {name, 0xFFFFFFF0}
        }),
                                   places);
        for (const int page_num : {1, 2})
            for (const FileRange& range : far.GetPageRanges(page_num))
                EXPECT_LE(range.offset + range.length, 1000) << name;
    }
}

}  // namespace
}  // namespace vnx::PDF::Download
