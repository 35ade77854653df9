#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Common/Exception.h"

// As the stubs of libraries that are loaded late have it.
struct Slot {
    void* target;
    const char* library;
    const char* function;
};
extern "C" void* vnx_bind(Slot* slot);

namespace vnx::Common {

// Damage of a document is survived: then a page without its letters would pass for a whole one.
TEST(DelayLoad, NamesAMissingLibraryAsAFailureOfTheSystem) {
    Slot slot{nullptr, "libnowhere.so.7", "FT_New_Library"};
    try {
        vnx_bind(&slot);
        FAIL();
    } catch (const IOException& error) {
        EXPECT_THAT(error.GetMessage(), testing::AllOf(testing::HasSubstr("FT_New_Library"),
                                                       testing::HasSubstr("libnowhere.so.7: cannot open")));
    }
}

}  // namespace vnx::Common
