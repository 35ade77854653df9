// The filters at the ends of a chain, and the reader and writer over them.

#include <unistd.h>

#include <thread>

#include "Filters/BitStream.h"
#include "Filters/ChainedFilter.h"
#include "Filters/MappedFile.h"
#include "Filters/StdFile.h"
#include "Filters/ThreadSafeFilter.h"
#include "Filters/WriteFileSafely.h"
#include "Support/Bytes.h"
#include "Support/Expect.h"

namespace vnx::Filters {
namespace {

using namespace Test;

class SeekableInput : public testing::TestWithParam<std::string> {
protected:
    std::unique_ptr<Filter> Open() {
        const UString path = UString::FromUtf8(m_folder.Write("ü.bin", m_data));
        if (GetParam() == "StdFile")
            return std::make_unique<StdFile>(path);
        if (GetParam() == "MappedFile")
            return std::make_unique<MappedFile>(path);
        return GetParam() == "MemoryFilter" ? Input(m_data) : std::make_unique<ThreadSafeFilter>(Input(m_data));
    }

    TempFolder m_folder;
    const std::string m_data = Noise(200'000);
};

TEST(FilterReader, CanNeitherSeekNorCountWithoutAFilter) {
    FilterReader reader;
    EXPECT_EQ(reader.Get(), -1);
    EXPECT_FAILS(reader.Seek(0), "No filter is attached");
    EXPECT_FAILS(reader.Count(), "No filter is attached");
    EXPECT_FAILS(reader.TotalFilterSize(), "Need a seekable filter");
}

TEST_P(SeekableInput, DeliversJustTheStretchAskedFor) {
    const auto input = Open();
    EXPECT_EQ(GetFileSize(*input), m_data.size());
    for (const auto& [start, length] : {
             std::pair(150'000, 10), {150'005, 70'000 },
               {3,       100'000},
               {200'000, 1      },
               {7,       0      }
    }) {
        input->Seek(start);
        input->SetStreamLength(length);
        EXPECT_EQ(AsText(input->PeekRest(1 << 20)), m_data.substr(start, length));
        EXPECT_EQ(ReadText(*input), m_data.substr(start, length));
    }
    EXPECT_FAILS(input->Seek(-1), "File seek failed");
    EXPECT_FAILS(input->Seek(INT64_MAX, Filter::e_end), "File seek failed");
}

TEST_P(SeekableInput, SeekLosesNothingOfTheLength) {
    const auto input = Open();
    input->SetStreamLength(10);
    FilterReader reader(*input);
    reader.Skip(4);
    reader.Seek(100'000);
    EXPECT_EQ(reader.Skip(100), 6u);
}

TEST_P(SeekableInput, IteratorsReadOnManyThreads) {
    const auto input = Open();
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] { EXPECT_TRUE(ReadText(*input->CreateInputIterator()) == m_data); });
}

INSTANTIATE_TEST_SUITE_P(Each, SeekableInput,
                         testing::Values("MemoryFilter", "StdFile", "MappedFile", "ThreadSafeFilter"),
                         [](const auto& info) { return info.param; });

TEST(MappedFile, TellsThatItWasCutShort) {
    const TempFolder folder;
    const std::string path = folder.Write("a", Noise(100'000));
    auto file = std::make_unique<MappedFile>(UString::FromUtf8(path));
    ASSERT_EQ(truncate(path.c_str(), 10), 0);
    EXPECT_FAILS(ReadAll(*file->CreateInputIterator()), "The file was changed by another program.");

    const auto orphan = file->CreateInputIterator();
    file.reset();
    EXPECT_EQ(orphan->Size(), 0u);
    EXPECT_FAILS(MappedFile(UString::FromUtf8(folder.GetPath())), "File does not exist.");
}

TEST(MemoryFilter, IteratorsKeepTheStreamLength) {
    const auto input = MemoryFilter::FromCopy(AsBytes("0123456789"));
    input->SetStreamLength(4);
    EXPECT_EQ(ReadText(*input), "0123");
    EXPECT_EQ(ReadText(*input->CreateInputIterator()), "0123");
}

TEST(MemoryFilter, OverwritesAndFillsGapsWithZeros) {
    MemoryFilter memory;
    FilterWriter writer(memory);
    writer.WriteString(std::string(300, 'x'));
    writer.Flush();
    memory.Reset();
    writer.WriteString("0123456789");
    writer.Seek(4);
    writer.WriteHex("\xAB", 1);
    EXPECT_EQ(writer.Count(), 10u);
    writer.Seek(2000);
    writer.WriteInt(INT64_MIN);
    writer.Flush();
    memory.SetAsInputFilter();
    EXPECT_EQ(ReadText(memory), "0123AB6789" + std::string(1990, 0) + "-9223372036854775808");
    EXPECT_EQ(MemoryFilter(10, true).Size(), 10u);
}

TEST(StdFile, WritesInEachMode) {
    const TempFolder folder;
    const std::string path = folder / "a";
    const std::tuple<StdFile::OpenMode, int64_t, const char*> steps[] = {
        {StdFile::e_write_mode,  0, "0" },
        {StdFile::e_append_mode, 1, "01"},
        {StdFile::e_update_mode, 0, "01"},
        {StdFile::e_write_mode,  0, "0" }
    };
    for (const auto& [mode, start, expected] : steps) {
        StdFile file(UString::FromUtf8(path), mode);
        FilterWriter writer(file);
        EXPECT_EQ(writer.Tell(), start);
        writer.WriteInt(writer.Count());
        writer.CleanUp();
        file.Close();
        EXPECT_EQ(ReadFile(path), expected);
    }
    EXPECT_FAILS(StdFile(UString::FromUtf8(folder / "none")), "Unable to open the file: No such file or directory");
}

TEST(StdFile, ReportsAFullDisk) {
    StdFile file("/dev/full", StdFile::e_write_mode);
    FilterWriter writer(file);
    writer.WriteUChar(1);
    EXPECT_THROW(writer.Flush(), Common::IOException);
}

TEST(WriteFileSafely, FailureKeepsTheOldFile) {
    const TempFolder folder;
    const std::string path = folder.Write("a", "old");
    const auto fail_late = [](FilterWriter& writer) {
        writer.WriteString(Noise(100'000));
        VNX_THROW("late");
    };
    EXPECT_FAILS(WriteFileSafely(UString::FromUtf8(path), fail_late), "late");
    EXPECT_EQ(ReadFile(path), "old");
    Input("new")->WriteToFile(UString::FromUtf8(path));
    Input("er")->WriteToFile(UString::FromUtf8(path), true);
    EXPECT_EQ(ReadFile(path), "newer");
}

TEST(ChainedFilter, ReadsOneInputAfterTheOther) {
    for (const size_t first_size : {0, 3, 2048, 5000}) {
        const auto first = Input(Noise(first_size)), second = Input("def");
        ChainedFilter both(*first, *second);
        EXPECT_EQ(ReadText(both), Noise(first_size) + "def");
    }
}

TEST(BitStream, EveryWidthReadsBackAfterAPartialByte) {
    MemoryFilter memory;
    BitStreamFltWriter writer(memory);
    for (int width = 0; width <= 32; ++width)
        writer.WriteBits(0xDEADBEEF, width);
    writer.WriteBits(7, 3);
    writer.Flush();
    EXPECT_EQ(memory.GetData().back(), 0xE0);

    memory.SetAsInputFilter();
    BitStreamReader reader(memory, 0);
    for (int width = 0; width <= 32; ++width) {
        reader.SetBitsPerSample(width);
        EXPECT_EQ(reader.GetSample(), 0xDEADBEEF & ((uint64_t{1} << width) - 1)) << width;
    }
    EXPECT_FAILS(reader.GetSample(), "BitsPerSample per sample is not valid.");
}

}  // namespace
}  // namespace vnx::Filters
