#include <gtest/gtest.h>

#include "Common/PathKey.h"
#include "Support/Files.h"

namespace vnx::Common {
namespace {

TEST(PathKey, NamesAFileWhateverThePathToIt) {
    const vnx::Test::TempFolder folder;
    const UString path = UString::FromUtf8(folder.Write("A.pdf", ""));
    EXPECT_EQ(PathToCacheKey(path), PathToCacheKey(UString::FromUtf8(folder / "./A.pdf")));
    EXPECT_NE(PathToCacheKey(path), PathToCacheKey(UString::FromUtf8(folder.Write("a.pdf", ""))));
    EXPECT_EQ(PathToCacheKey("/No such/My  File.pdf"), "_No_such_My_File_pdf");
    EXPECT_EQ(PathToCacheKey(UString::FromUtf8("/" + std::string(100, 'x'))).GetLength(), 16u);
}

}  // namespace
}  // namespace vnx::Common
