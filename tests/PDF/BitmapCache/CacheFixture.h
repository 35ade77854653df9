#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "PDF/BitmapCache/BackingStore.h"
#include "PDF/BitmapCache/CachedBitmap.h"
#include "PDF/Corvix.h"
#include "Support/Files.h"

namespace vnx::Test {

/// The persistent caches start empty, in a folder of the test's.
class CacheFixture : public testing::Test {
protected:
    CacheFixture() { Corvix::SetPersistentCachePath(UString::FromUtf8(m_folder.GetPath())); }
    ~CacheFixture() override {
        PDF::BackingStore::Clear();
        Corvix::SetPersistentCachePath({});
    }

    /// Noise, which doesn't compress.
    static PDF::CachedBitmap MakeBitmap(unsigned seed, uint32_t side = 5) {
        PDF::CachedBitmap bitmap{side, side, 4 * side, 4, false, std::vector<uint8_t>(4 * side * side)};
        std::ranges::generate(bitmap.data, std::minstd_rand(seed));
        return bitmap;
    }

    TempFolder m_folder;
};

}  // namespace vnx::Test
