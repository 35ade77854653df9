/*
 * Writes archives in memory with ZIPEncode and reads them back with ZipFile, and in two tests has
 * the unzip program judge them too. Archive does the writing: entries are added one after another,
 * Finish closes the archive and returns its bytes, and nothing can be written after that. Some
 * tests then change single bytes of the result to reach paths of the reader that the encoder's own
 * output doesn't.
 */
#include "Crypto/AES.h"
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "ZIP/PartsMergerFilter.h"
#include "ZIP/ZIPEncode.h"
#include "ZIP/ZipFile.h"

namespace vnx::Filters::zip {
namespace {

using namespace Test;

struct Archive {
    // The entry must be opened first, since the writer sends its data to whichever entry the
    // encoder has open.
    void Add(std::string name, std::string_view data) {
        FileEntry entry{.name = std::move(name)};
        entry.SetCurrentTime();
        encoder.AddEntry(entry);
        FilterWriter writer(encoder);
        writer.WriteString(data);
        writer.Flush();
    }
    std::string Finish() {
        // A length other than zero is where the archive ends, and what the buffer holds beyond it
        // is cut off. Zero takes the whole buffer.
        const uint64_t length = encoder.Finish();
        return AsText(output.GetData()).substr(0, length ? length : std::string::npos);
    }

    // Declared before the encoder, which takes its address and so must be built after it and
    // destroyed before it.
    MemoryFilter output;
    zipencode::ZIPEncode encoder{&output};
};

bool UnzipAccepts(std::string_view file) {
    const TempFolder folder;
    return RunProgram({"unzip", "-tq", folder.Write("a.zip", file)}).status == 0;
}

TEST(Zip, ReadsBackWhatItWrote) {
    Archive archive;
    archive.Add("Folder/", "");
    archive.Add("Folder/Deflated.bin", Noise(100'000, 9));
    archive.encoder.SetMethod(e_stored);
    archive.Add("abandoned", Noise(50'000));
    archive.encoder.RemoveLastEntry();
    archive.Add("a.txt", "abc");
    // The comment stands behind the end record, so the reader has to search back over 9000 bytes
    // to find that record.
    archive.encoder.SetComment(std::string(9000, 'c'));
    const std::string file = archive.Finish();
    EXPECT_TRUE(UnzipAccepts(file));

    const ZipFile zip(Input(file));
    // Three entries remain after the removal, but the folder isn't counted.
    EXPECT_EQ(zip.GetEntries().size(), 2u);
    // Names are found with a leading slash and in other case.
    EXPECT_TRUE(ReadText(*zip.GetEntryStream("/FOLDER/deflated.bin")) == Noise(100'000, 9));
    EXPECT_EQ(ReadText(*zip.GetEntryStream("a.txt")), "abc");
    EXPECT_EQ(zip.GetEntryStream("abandoned"), nullptr);
    EXPECT_FAILS(FilterWriter(archive.encoder).WriteUChar(1), "Output stream is corrupt");
}

TEST(Zip, HoldsMoreEntriesThanTheOldFormatCounts) {
    Archive archive;
    archive.encoder.SetMethod(e_stored);
    // The classic end record counts entries in 16 bits, at most 65535.
    for (int i = 0; i < 70'000; ++i)
        archive.Add(std::to_string(i), std::to_string(-i));
    const std::string file = archive.Finish();
    EXPECT_TRUE(UnzipAccepts(file));
    EXPECT_EQ(ReadText(*ZipFile(Input(file)).GetEntryStream("69999")), "-69999");
}

TEST(Zip, EncryptsEntriesUnderPasswordAndName) {
    Archive archive;
    archive.encoder.SetMethod(e_stored);
    archive.encoder.SetPassword("@@@");
    archive.Add("ppppp", "exactly 16 bytes");
    const ZipFile zip(Input(archive.Finish()));
    std::vector<uint8_t> data = ReadAll(*zip.GetEntryStream("ppppp"));
    // 16 bytes of initialization vector, 16 of data and 16 of padding, as data that fills its last
    // block gets a whole block more.
    ASSERT_EQ(data.size(), 48u);

    const uint8_t key[] = {64, 65, 66, 3, 4, 5, 6, 7, 8, 9, 10, 123, 124, 125, 126, 127};
    Common::AesCbc(Common::AesCbc::e_decrypt, key, {}).Process(data);
    // In CBC a wrong initialization vector spoils only the first decrypted block, which is skipped
    // here.
    EXPECT_EQ(AsText(data).substr(16), "exactly 16 bytes" + std::string(16, 16));
}

TEST(Zip, FindsLargeNumbersInAnyRecordOfTheExtraField) {
    Archive archive;
    archive.encoder.SetMethod(e_stored);
    // clang-format off
    archive.encoder.AddEntry(
        {.name = "a", .extra_field = {9, 9, 1, 0, 0, 1, 0, 8, 0, 77, 0, 0, 0, 0, 0, 0, 0, 1, 0, 255, 255}});
    // clang-format on
    std::string file = archive.Finish();
    // Offset 24 of a central directory header is the uncompressed size. All ones there send the
    // reader to the extra field, which holds 77.
    file.replace(file.find("PK\1\2") + 24, 4, 4, '\xFF');
    EXPECT_EQ(ZipFile(Input(file)).GetFileEntry("a")->uncompressed_size, 77u);
}

TEST(Zip, RefusesWhatIsNoArchive) {
    Archive archive;
    archive.Add("a", "b");
    std::string miscounted = archive.Finish();
    // Without a comment the end record takes 22 bytes, so this is its offset 10, the total number
    // of entries: 9 instead of 1.
    miscounted[miscounted.size() - 12] = 9;
    EXPECT_FAILS(ZipFile{Input(miscounted)}, "Unable to process the zip package.");
    for (const std::string& file : {std::string(), Noise(9000), Archive().Finish()})
        EXPECT_FAILS(ZipFile{Input(file)}, "File is not valid Package file");
}

TEST(PartsMergerFilter, JoinsThePiecesOfAPart) {
    Archive archive;
    // The pieces are added out of order and one is empty. The part "q" has no last piece, so
    // reading it must fail.
    for (const auto& [name, data] : {
             std::pair("p/[2].last.piece", "cd"), {"p/[0].piece", "ab"},
               {"p/[1].piece", ""  },
               {"q/[0].piece", "x" }
    })
        archive.Add(name, data);
    const ZipFile zip(Input(archive.Finish()));
    opc::PartsMergerFilter whole(zip, "/p"), broken(zip, "/q");
    EXPECT_EQ(ReadText(whole), "abcd");
    EXPECT_FAILS(ReadText(broken), "Package file is corrupted");
}

}  // namespace
}  // namespace vnx::Filters::zip
