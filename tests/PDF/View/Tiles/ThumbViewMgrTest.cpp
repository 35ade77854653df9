/*
 * Checks how ThumbViewMgr answers requests for thumbnails, which ones it holds around the current
 * page and what it leaves on disk. Answers collects the replies under a mutex and lets a test wait
 * for a given number of them, since they may come from another thread. The callback given to the
 * manager's constructor reports each thumbnail that arrives or goes, which one test uses to follow
 * what is held.
 */
#include <gtest/gtest.h>

#include "PDF/BitmapCache/CacheFixture.h"
#include "PDF/Pages/PageTree.h"
#include "PDF/View/Tiles/ThumbViewMgr.h"
#include "Support/Expect.h"
#include "Support/MakeDoc.h"
#include "Support/WaitUntil.h"

namespace vnx::PDF {
namespace {

using Test::MakeDoc;
using Test::Stream;
using Test::WaitUntil;

/// The second page brings a thumbnail of one red pixel; the document has no third.
std::unique_ptr<PDFDoc> MakePages() {
    // Objects are numbered by their place in the list from 1, so 5 0 R is the thumbnail and 6 0 R
    // the blue content of the first page. Both pages inherit a media box twice as wide as high.
    return MakeDoc({"/Type /Catalog /Pages 2 0 R", "/Type /Pages /Count 2 /Kids [3 0 R 4 0 R] /MediaBox [0 0 200 100]",
                    "/Type /Page /Parent 2 0 R /Contents 6 0 R", "/Type /Page /Parent 2 0 R /Thumb 5 0 R",
                    Stream("/Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB", "\xFF\x01\x02"),
                    Stream("", "0 0 1 rg 0 0 200 100 re f")});
}

struct Answer {
    int page_num;
    bool was_found;
    int width, height;
    uint32_t first_pixel;

    bool operator==(const Answer&) const = default;
};

struct Answers {
    // Static, so that it can be passed as a plain callback with the Answers object as data. The
    // first pixel is turned from blue, green, red into 0xRRGGBB, so the bytes 02 01 FF give
    // 0xFF0102; without pixels it is 0.
    static void Take(int page_num, bool was_found, const uint8_t* pixels, int width, int height, void* data) {
        Answers& self = *static_cast<Answers*>(data);
        const std::lock_guard lock(self.mutex);
        self.list.push_back({page_num, was_found, width, height,
                             pixels ? uint32_t{pixels[2]} << 16 | uint32_t{pixels[1]} << 8 | pixels[0] : 0u});
        self.changed.notify_all();
    }
    // Returns early once enough answers are there, or after 20 seconds with whatever has come. The
    // list is emptied on the way out, so the next call counts from zero.
    std::vector<Answer> WaitFor(size_t count) {
        std::unique_lock lock(mutex);
        changed.wait_for(lock, std::chrono::seconds(20), [&] { return list.size() >= count; });
        return std::exchange(list, {});
    }

    std::mutex mutex;
    std::condition_variable changed;
    std::vector<Answer> list;
};

TEST(ThumbViewMgr, AnswersEachRequestOnce) {
    const auto doc = MakePages();
    Answers answers;
    ThumbViewMgr thumbs([](int, const CachedBitmap*) {});
    thumbs.GetThumbAsync(1, &Answers::Take, &answers);
    EXPECT_TRUE(answers.list.empty()) << "without a document";
    thumbs.SetDoc(doc.get());
    EXPECT_FAILS(thumbs.GetThumbAsync(1, nullptr, nullptr), "must not be NULL");
    // The answers are compared as a list, so they must also come in the order of the requests. One
    // left over from the call without a document would show up here as well.
    const auto ask = [&] {
        for (int page_num = 1; page_num <= 3; ++page_num)
            thumbs.GetThumbAsync(page_num, &Answers::Take, &answers);
        return answers.WaitFor(3);
    };
    const Answer nothing{3, false, 0, 0, 0};
    // The longer side becomes 250 by default, so 200 by 100 turns into 250 by 125. Page 2 is drawn
    // white, as its own thumbnail is not asked for.
    EXPECT_EQ(ask(), (std::vector<Answer>{
                         {1, true, 250, 125, 0x0000FF},
                         {2, true, 250, 125, 0xFFFFFF},
                         nothing
    }));
    // The embedded thumbnail is handed out at its own size of 1 by 1, not scaled to the side
    // length.
    thumbs.Setup({.uses_embedded = true, .side_length = 100});
    EXPECT_EQ(ask(), (std::vector<Answer>{
                         {1, true, 100, 50, 0x0000FF},
                         {2, true, 1,   1,  0xFF0102},
                         nothing
    }));
    // Page 1 brings no thumbnail and none may be made, so the answer is that nothing was found.
    thumbs.Setup({.uses_embedded = true, .makes_missing = false});
    EXPECT_EQ(ask()[0], (Answer{1, false, 0, 0, 0}));

    // whoever holds the document never waits for the answer
    doc->Lock();
    thumbs.GetThumbAsync(1, &Answers::Take, &answers);
    thumbs.GetThumbAsync(2, &Answers::Take, &answers);
    // The lock is still held, so cancelled requests have to be answered without the document;
    // otherwise the wait below would run out.
    thumbs.CancelAll();
    EXPECT_EQ(answers.WaitFor(2), (std::vector<Answer>{
                                      {1, false, 0, 0, 0},
                                      {2, false, 0, 0, 0}
    }));
    doc->Unlock();
}

/// Its thumbnail may come first.
TEST(ThumbViewMgr, ShowsWhatAPageBringsThatHasYetToArrive) {
    const auto doc = MakePages();
    // Marks the page as not loaded yet. It must then not be drawn as a blank white page, as the
    // same page is in the test above, but its embedded thumbnail may be shown.
    doc->GetPage(2).GetSDFObj()->PutBool(PageTree::e_placeholder_key, true);
    Answers answers;
    ThumbViewMgr thumbs([](int, const CachedBitmap*) {});
    thumbs.SetDoc(doc.get());
    for (const bool uses_embedded : {false, true}) {
        thumbs.Setup({.uses_embedded = uses_embedded});
        thumbs.GetThumbAsync(2, &Answers::Take, &answers);
        EXPECT_EQ(answers.WaitFor(1)[0], (uses_embedded ? Answer{2, true, 1, 1, 0xFF0102} : Answer{2, false, 0, 0, 0}));
    }
}

std::unique_ptr<PDFDoc> MakeEmptyPages(int count) {
    std::string kids;
    // The empty second entry keeps the place of the page tree, which can be written only when the
    // kids are known. The pages therefore start at object 3.
    std::vector<std::string> objects{"/Type /Catalog /Pages 2 0 R", ""};
    for (int i = 0; i < count; ++i) {
        objects.push_back("/Type /Page /Parent 2 0 R");
        kids += std::to_string(i + 3) + " 0 R ";
    }
    objects[1] = "/Type /Pages /Count " + std::to_string(count) + " /MediaBox [0 0 20 10] /Kids [" + kids + "]";
    return MakeDoc(objects);
}

TEST(ThumbViewMgr, KeepsThoseAroundTheCurrentPage) {
    const auto doc = MakeEmptyPages(60);

    std::set<int> held;
    std::mutex mutex;
    ThumbViewMgr thumbs([&](int page_num, const CachedBitmap* thumb) {
        const std::lock_guard lock(mutex);
        // A null thumbnail means that the page's thumbnail is gone. One that arrives for a page
        // still held makes the insertion fail, which shows needless work when the window moves.
        if (thumb)
            EXPECT_TRUE(held.insert(page_num).second) << "made once";
        else
            held.erase(page_num);
    });
    thumbs.SetDoc(doc.get());
    const auto fill = [&](int page_num, int first, int last) {
        thumbs.FillAround(page_num, 60);
        return WaitUntil([&] {
            const std::lock_guard lock(mutex);
            // 25 different pages from 18 to 42 must be all the pages in between, so size and ends
            // are enough. The window has 12 pages on either side and is shifted, not shortened, at
            // the ends of the document.
            return held.size() == 25 && *held.begin() == first && *held.rbegin() == last;
        });
    };
    EXPECT_TRUE(fill(1, 1, 25));
    EXPECT_TRUE(fill(30, 18, 42));
    EXPECT_TRUE(fill(31, 19, 43));
    EXPECT_TRUE(fill(60, 36, 60));
    thumbs.CancelAll();
    const auto before = thumbs.Find(50);
    doc->GetPage(50).SetMediaBox(Rect(0, 0, 10, 20));
    // The window for page 59 is the same as for 60, so only the changed page 50 has a reason to be
    // replaced.
    EXPECT_TRUE(fill(59, 36, 60));
    EXPECT_TRUE(WaitUntil([&] { return thumbs.Find(50) != before; }));
    // The wait above also ends when the old thumbnail is merely gone, so the window is filled once
    // more. The page is now 10 by 20, which makes the height the longer side: 250 instead of 125.
    thumbs.FillAround(59, 60);
    ASSERT_TRUE(WaitUntil([&] { return thumbs.Find(50); }));
    EXPECT_EQ(thumbs.Find(50)->height, 250u);
    thumbs.SetDoc(nullptr);
    EXPECT_TRUE(held.empty());
}

class ThumbsOnDisk : public Test::CacheFixture {};

TEST_F(ThumbsOnDisk, AreMadeForAllPagesAndServeRequests) {
    const auto doc = MakeEmptyPages(40);
    Answers answers;
    ThumbViewMgr thumbs([](int, const CachedBitmap*) {});
    thumbs.SetDoc(doc.get());
    thumbs.Setup({.uses_disk = true, .side_length = 20});
    // Nobody tells that a thumbnail has come which only the disk holds.
    const auto is_on_disk = [&](int page_num) {
        // With making switched off, a found thumbnail must already exist. Page 40 is outside the
        // 25 pages held around page 1, so for it that means the disk. The former settings are
        // restored afterwards so that filling can go on.
        thumbs.Setup({.makes_missing = false, .uses_disk = true, .side_length = 20});
        thumbs.GetThumbAsync(page_num, &Answers::Take, &answers);
        const bool was_found = answers.WaitFor(1)[0].was_found;
        thumbs.Setup({.uses_disk = true, .side_length = 20});
        return was_found;
    };
    // Asks again every 20 milliseconds, at most 500 times, and looks for page 40 only once page 1
    // is there.
    for (int i = 0; i < 500 && !(is_on_disk(1) && is_on_disk(40)); ++i) {
        thumbs.FillAround(1, 40);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    EXPECT_TRUE(is_on_disk(40));
}

}  // namespace
}  // namespace vnx::PDF
