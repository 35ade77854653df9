/*
 * Makes the input of a small document fail after 0, 1, 2 and more reads, and checks that the
 * host's error comes through, not wrong content or a damage note.
 */
#include <gtest/gtest.h>

#include "Common/HostException.h"
#include "SDF/Damage.h"
#include "SDF/StreamFilters.h"
#include "Support/FailingInput.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace Test;

const std::string file = MakeFile({"/A 2 0 R", Stream("", "some text"), "/K 7"});

TEST(HostInput, NeverPassesForADamagedDocument) {
    int failures = 0;
    // The input takes `left` below 0 when it fails, so the loop ends with the first pass that has
    // reads enough.
    for (int reads = 0, left = -1; left < 0; ++reads) {
        left = reads;
        try {
            const SDFDoc doc(std::make_unique<FailingInput>(file, left));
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
