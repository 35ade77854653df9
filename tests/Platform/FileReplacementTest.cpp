#include <sys/stat.h>
#include <unistd.h>

#include <climits>

#include "Platform/FileReplacement.h"
#include "Platform/FileSystem.h"
#include "Platform/Process.h"
#include "Support/Expect.h"
#include "Support/Files.h"

namespace vnx::Platform {
namespace {

using Test::AsBytes;
using Test::ReadFile;
using Test::TempFolder;

TEST(FileReplacement, LeavesTheTargetAloneUntilItIsCommitted) {
    const TempFolder folder;
    const std::string target = folder.Write("a.pdf", "old");
    FileReplacement(target).GetFile()->WriteAt(0, AsBytes("abandoned"));
    EXPECT_EQ(ReadFile(target), "old");
    EXPECT_EQ(ListFolder(folder.GetPath()).size(), 1u);
    EXPECT_FAILS(FileReplacement(folder / "missing/a.pdf"), "Unable to open the file");
}

TEST(FileReplacement, KeepsLinksModeAndOpenReaders) {
    const TempFolder folder;
    const std::string target = folder.Write("a.pdf", "old"), link = folder / "link";
    ASSERT_EQ(chmod(target.c_str(), 0640) | symlink("a.pdf", link.c_str()), 0);
    const auto reader = File::Open(target, File::e_read);

    FileReplacement replacement(link);
    replacement.GetFile()->WriteAt(0, AsBytes("newer"));
    replacement.Commit();

    struct stat status;
    stat(target.c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    EXPECT_EQ(ReadFile(target), "newer");
    EXPECT_TRUE(IsSameFile(link, target));
    EXPECT_EQ(reader->GetSize(), 3);
}

TEST(FileSystem, PrivateEntriesFollowNoLinks) {
    const TempFolder folder;
    EXPECT_TRUE(MakePrivateFolder(folder / "mine"));
    EXPECT_TRUE(MakePrivateFolder(folder / "mine"));
    ASSERT_EQ(symlink("mine", (folder / "link").c_str()) | symlink("victim", (folder / "trap").c_str()), 0);
    EXPECT_FALSE(MakePrivateFolder(folder / "link"));
    EXPECT_FALSE(File::Open(folder / "trap", File::e_create_private));
    chmod((folder / "mine").c_str(), 0777);
    EXPECT_FALSE(MakePrivateFolder(folder / "mine"));

    auto lock = LockFolder(folder / "mine");
    EXPECT_TRUE(IsLocked(folder / "mine"));
    lock.reset();
    EXPECT_FALSE(IsLocked(folder / "mine"));
}

TEST(Process, TellsWhoIsRunning) {
    EXPECT_GT(GetProcessStartTime(GetProcessIdentity().id), 0u);
    for (const uint32_t nobody : {0u, unsigned{INT_MAX}, UINT_MAX})
        EXPECT_EQ(GetProcessStartTime(nobody), 0u);
}

}  // namespace
}  // namespace vnx::Platform
