/*
 * Opens small files that make absurd claims, nest without end or lead in circles, and limits the
 * work they can cause. CountedFile counts the bytes consumed, ReadEverything asks for the objects
 * one by one, and the main test holds that count and the growth of memory against fixed bounds.
 * Errors about damage are expected here and don't fail a case. The last test saves such a
 * document.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>

#include "../Save/SaveSupport.h"
#include "Common/ByteSpan.h"
#include "Filters/MemoryFilter.h"
#include "SDF/Damage.h"
#include "SDF/Describe.h"
#include "SDF/Parser/FileParts.h"
#include "Support/MakeSDFDoc.h"
#include "Support/Repeated.h"

namespace vnx::SDF {
namespace {

using namespace Test;

long GetPeakKilobytes() {
    rusage usage;
    // Linux gives this in kilobytes. It is the highest value so far and doesn't fall again.
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

/// Hands out blocks, as a file on a disk does, and counts their bytes.
struct CountedFile : Filters::MemoryFilter {
    CountedFile(const std::string& file, size_t& count) : MemoryFilter(AsBytes(file)), file(file), count(count) {}
    // The cap keeps a reader from seeing the whole file as one block of memory.
    size_t Size() override { return std::min<size_t>(MemoryFilter::Size(), 4096); }
    void Consume(size_t num_bytes) override {
        count += num_bytes;
        MemoryFilter::Consume(num_bytes);
    }
    // The iterators share one counter, so reading the same bytes through two of them counts twice.
    std::unique_ptr<Filter> CreateInputIterator() const override { return std::make_unique<CountedFile>(file, count); }

    // Both are references, so the text and the counter must outlive the document that owns the
    // filter.
    const std::string& file;
    size_t& count;
};

/// Returns how many bytes were taken from the file.
size_t ReadEverything(const std::string& file) {
    size_t count = 0;
    SurviveDamage([&] {
        const SDFDoc doc(std::make_unique<CountedFile>(file, count));
        // A table may claim millions of objects, so the loop stops at number 19,999 at the latest.
        for (uint32_t obj_num = 1; obj_num < std::min(doc.XRefSize(), 20'000u); ++obj_num)
            if (!doc.GetObj(obj_num)->IsFree())
                SurviveDamage([&] { Describe(*doc.GetObj(obj_num)); });
    });
    return count;
}

/// Each of `count` objects is made of the text, in which "@" stands for the number of the next.
std::vector<std::string> Chain(const std::string& text, int count) {
    std::vector<std::string> objects;
    // The last object names number `count` + 1, which the chain doesn't contain. Only the first
    // "@" of the text is replaced.
    for (int i = 1; i <= count; ++i)
        objects.push_back(Replaced(text, "@", std::to_string(i + 1)));
    return objects;
}

/// All of its table leads into the last of a thousand streams.
std::string MakeLyingFile() {
    std::string file = "%PDF-1.5\n";
    for (int obj_num = 1; obj_num <= 1000; ++obj_num)
        file += Object(obj_num, "<<>>stream\nno object, no object\nendstream");
    // The end of the file is "endstream" and "endobj" with their line breaks, 18 bytes, so 30
    // bytes back is inside the data of the last stream. The file has 58,902 bytes here, which
    // keeps the offset within the four digits that Row has for it.
    const std::string row = Row(1, file.size() - 30);
    return WithSection(file, XRefStream("/Size 200001/W[1 2 0]", Row(0, 0) + Repeated(row, 200'000)));
}

TEST(HostileFile, EndsSoonAndSmall) {
    // These 9 bytes put the first object or section at offset 9, which is why /XRefStm 9 and /Prev
    // 9 name their own section. Offset 29 is 9, plus 8 for "1 0 obj" and its line break, plus 11
    // for "<<>>stream" and its own, plus 1, so it lies among the blanks.
    const std::string header = "%PDF-1.5\n";
    const auto with_stream = [&](const std::string& objects, const std::string& entries, const std::string& rows) {
        return WithSection(header + objects, XRefStream(entries, rows));
    };
    // Object 1 is the object stream and object 2 is its member. A stream that takes its length,
    // count or filter from object 2 therefore needs itself to be read first.
    const std::string packed_rows = Row(0, 0) + Row(1, header.size()) + Row(2, 1);
    const auto packed = [&](const std::string& stream) {
        return with_stream(Object(1, stream), "/Size 3/W[1 2 0]", packed_rows);
    };

    // clang-format off
    const std::pair<const char*, std::string> cases[] = {
        {"operands from the outer array", MakeFile({"[1 0 [R]]"})},
        {"a reference as an operand", MakeFile({"[1 0 R 0 R]"})},
        {"repeated keys that lead back", MakeFile({"/A 1 0 R /A 1 0 R"})},
        {"a reference to itself", MakeFile({"1 0 R"})},
        {"a chain of references", MakeFile(Chain("@ 0 R", 300))},
        {"a chain of lengths", MakeFile(Chain("<</Length @ 0 R>>stream\nx\nendstream", 3000))},
        {"arrays without end", MakeFile({Repeated("[", 100'000)})},
        {"an object stream that holds its length",
         packed(Replaced(ObjStream({{2, "5"}}), "/Length", "/Length 2 0 R/X"))},
        {"an object stream that holds its count", packed(ObjStream({{2, "1"}}, "/N 2 0 R"))},
        {"an object stream that holds its filter", packed(ObjStream({{2, "/Fl"}}, "/Filter 2 0 R"))},
        {"an object stream of billions", packed(ObjStream({{2, "1"}}, "/N 2000000000"))},
        {"an object stream in itself", with_stream("", "/Size 2/W[1 2 0]", Row(0, 0) + Row(2, 1))},
        {"entries without data", with_stream("", "/Size 8000000/W[0 0 0]", "")},
        {"more entries than data", with_stream("", "/Size 8000000/W[1 2 0]", Row(0, 0))},
        {"an absurd index", with_stream("", "/Size 1/W[1 2 0]/Index[2000000000 2000000000]", Row(0, 0))},
        {"absurd widths", with_stream("", "/Size 1/W[1 -2 2000000000]", Row(0, 0))},
        {"a table that leads into a stream", MakeLyingFile()},
        {"a table that leads into blanks",
         with_stream(Object(1, "<<>>stream\n" + Repeated(" ", 60'000)), "/Size 20002/W[1 2 0]", Row(0, 0) + Repeated(Row(1, 29), 20'001))},
        {"a table that leads to one object",
         with_stream(Object(1, "[" + Repeated("0 ", 2000) + "]"), "/Size 20002/W[1 2 0]", Row(0, 0) + Repeated(Row(1, header.size()), 20'001))},
        {"an absurd size", MakeFile({""}, "/Size 99999999999")},
        {"an absurd count", WithSection(header, "xref\n0 8000000\n0 0 f\ntrailer<<>>")},
        {"an absurd reference", MakeFile({""}, "/Info 99999999999 0 R")},
        {"the largest reference", MakeFile({""}, "/Info 8388607 0 R")},
        {"a negative section", MakeFile({""}, "/Prev -5 /XRefStm 99999999999999999999")},
        {"a hybrid that names itself", WithSection(header, "xref\ntrailer<</XRefStm 9/Prev 9>>")},
        {"numbers without end", header + Repeated("1 ", 500'000)},
        {"strings without end", header + Repeated("1 0 obj (", 50'000)},
        {"streams without end", header + Repeated("1 0 obj<<>>stream\n", 50'000)},
        {"trailers without end", header + Repeated("trailer<</A(", 10'000)},
    };
    // clang-format on
    const long peak_before = GetPeakKilobytes();
    // The files are already built when the first peak is taken, so only reading them adds to it.
    for (const auto& [what, file] : cases) {
        // A search for lost objects may read the same bytes hundreds of times before it gives up.
        EXPECT_LT(ReadEverything(file), 500 * file.size()) << what;
        // The bound is 200 MB for all cases so far together. As the peak can't fall, each later
        // case would fail too, so the test stops here.
        ASSERT_LT(GetPeakKilobytes() - peak_before, 200 << 10) << what;
    }
}

TEST(HostileFile, IsSavedSoonWhereItsTableLeadsNowhere) {
    const auto doc = OpenSDFDoc(MakeLyingFile());
    // The trailer of this file names no root, so the document is given one before it is saved.
    doc->GetTrailer()->Put("Root", doc->CreateIndirectDict());
    // This is the last entry of the table. It must turn into null once and for all, as the other
    // entries that lead nowhere must.
    EXPECT_TRUE(doc->GetObj(200'000)->Resolve()->IsNull()) << "each would throw whenever it is asked for";
    SaveToText(*doc, SDFDoc::e_compatibility);
}

}  // namespace
}  // namespace vnx::SDF
