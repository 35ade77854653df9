#include <gtest/gtest.h>

#include "Common/HostException.h"
#include "Filters/MemoryFilter.h"
#include "SDF/Damage.h"
#include "SDF/StreamFilters.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace Test;

const std::string file = MakeFile({"/A 2 0 R", Stream("", "some text"), "/K 7"});

/// Fails once, after so many reads of it and its iterators.
class Database : public Filters::MemoryFilter {
public:
    explicit Database(int& reads_left) : MemoryFilter(AsBytes(file)), m_reads_left(reads_left) {}

    size_t Size() override {
        if (m_reads_left-- == 0)
            throw std::runtime_error("time-out");
        return MemoryFilter::Size();
    }
    std::span<const uint8_t> PeekRest(size_t) override { return {}; }
    std::unique_ptr<Filter> CreateInputIterator() const override { return std::make_unique<Database>(m_reads_left); }

private:
    int& m_reads_left;
};

TEST(HostInput, NeverPassesForADamagedDocument) {
    int failures = 0;
    for (int reads = 0, left = -1; left < 0; ++reads) {
        left = reads;
        try {
            const SDFDoc doc(std::make_unique<Database>(left));
            EXPECT_EQ(AsText(ReadDecodedStream(*doc.GetObj(2))), "some text") << reads;
            EXPECT_EQ(doc.GetObj(3)->FindInt("K"), 7) << reads;
            EXPECT_TRUE(GetDamageNotes(doc).empty()) << reads;
        } catch (const Common::HostException& error) {
            EXPECT_STREQ(error.GetMessage(), "time-out");
            ++failures;
        }
    }
    EXPECT_GT(failures, 3);
}

}  // namespace
}  // namespace vnx::SDF
