#include "Common/PathKey.h"
#include "PDF/BitmapCache/CacheFixture.h"
#include "PDF/BitmapCache/RecentlyUsedCacheImpl.h"
#include "Platform/FileSystem.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

class RecentlyUsedCacheTest : public vnx::Test::CacheFixture {
protected:
    bool HasPicture(const UString& path) const {
        return Platform::Exists(m_folder /
                                ("recently_used_list/" + Common::ToPath(Common::PathToCacheKey(path)) + ".png"));
    }
};

TEST_F(RecentlyUsedCacheTest, KeepsThePicturesOfTheListedDocumentsFromRunToRun) {
    const UString paths[] = {u"/caf\u00E9.pdf", UString(u"/" + std::u16string(95, u'\u6587'))};
    {
        RecentlyUsedCacheImpl cache;
        EXPECT_FAILS(RecentlyUsedCacheImpl(), "in use");
        cache.Put("/unlisted.pdf", MakeBitmap(1));
        for (const UString& path : paths) {
            cache.Touch(path);
            cache.Put(path, MakeBitmap(1));
        }
    }
    const std::string stray = m_folder.Write("recently_used_list/stray.png_tmp", "");

    RecentlyUsedCacheImpl cache;
    EXPECT_FALSE(HasPicture("/unlisted.pdf") || Platform::Exists(stray));
    cache.CopyEntry(paths[0], "/not the last.pdf");
    cache.CopyEntry(paths[1], "/copy.pdf");
    EXPECT_TRUE(HasPicture(paths[0]) && HasPicture("/copy.pdf") && !HasPicture("/not the last.pdf"));

    for (int i = 0; i < 23; ++i)
        cache.Touch(UString::FromUtf8('/' + std::to_string(i)));
    EXPECT_TRUE(!HasPicture(paths[0]) && HasPicture(paths[1]));
}

}  // namespace
}  // namespace vnx::PDF
