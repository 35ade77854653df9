/*
 * Drives the tiled view engine through small generated documents and judges it mostly by its
 * pixels. TiledViewer plays the host: it waits for rendering, asks for further parts and hands out
 * a copy of the finished buffer. That copy is compared with a freshly built viewer, with the other
 * engine or with known colours, with a small tolerance where rounding may differ. Several tests
 * hold the document's lock while they scroll or turn, so what is shown then must come from tiles
 * or thumbnails drawn earlier.
 */
#include <gtest/gtest.h>

#include <condition_variable>
#include <random>
#include <thread>

#include "PDF/Annot.h"
#include "PDF/View/Tiles/PDFViewImplTiled.h"
#include "PDF/View/Viewer.h"

namespace vnx::PDF {
namespace {

using Test::Lines;
using Test::MakeTextDoc;
using Test::Viewer;
using Test::WaitUntil;

std::unique_ptr<PDFDoc> MakePages(int count, const std::string& page_entries = "") {
    std::vector<std::string> contents;
    // The rectangle's width depends on the page number, which helps to tell pages apart: page 1
    // gets 50 + 30 = 80, page 7 gets 50 + 210 % 200 = 60. The widths repeat after twenty pages,
    // the page number in the text does not.
    for (int i = 1; i <= count; ++i)
        contents.push_back("0.8 0.6 1 rg 20 20 " + std::to_string(50 + i * 30 % 200) + " 100 re f 0 g " +
                           Lines("Page " + std::to_string(i) + "\nneedle and thread\nneedle", 250));
    return MakeTextDoc(contents, page_entries);
}

/// A host that asks for the next part whenever one is there.
class TiledViewer : public PDFViewImplTiled {
public:
    explicit TiledViewer(PDFDoc* doc, int width = 200, int height = 150, Tiling tiling = e_own_tiles)
        : PDFViewImplTiled(tiling) {
        // The callbacks are set before the document, so that no finished rendering goes uncounted.
        // The finish callback receives this object as plain data and casts it back to the same
        // type.
        SetPartialRenderProc([](void*) {}, nullptr);
        SetRenderFinishProc([](void* data, bool) { ++static_cast<TiledViewer*>(data)->finished_count; }, this);
        SetDoc(doc);
        OnSize(width, height);
    }
    // The threads must stop here rather than in the base destructor: by then the counters and the
    // NotifyTilesReady override of this class are gone, and a late call could no longer reach
    // them.
    ~TiledViewer() override { StopThreads(); }

    void Wait() {
        EXPECT_TRUE(WaitUntil([&] { return IsFinishedRendering(); }));
    }
    // A finished part need not complete the view. IsFinishedRendering(true) is the stricter
    // question, so each round requests another part and waits for it until that one is answered
    // with yes.
    void FinishView() {
        for (Wait(); !IsFinishedRendering(true); Wait())
            RequestRendering();
    }
    /// Until nothing is left to draw ahead.
    void FinishAll() {
        // Starting at -1 forces at least one round, as the counter is never negative. If the first
        // round raises it from 0 to 3, a second one runs with before = 3, and the loop ends once a
        // round leaves the counter unchanged.
        for (int before = -1; before != ready_count;) {
            before = ready_count;
            RequestRendering();
            Wait();
        }
    }
    // Returns a copy, four bytes per pixel, because the engine goes on drawing into its own buffer
    // and the tests compare pictures from before and after a change.
    std::vector<uint8_t> GetPicture() {
        FinishView();
        const uint8_t* const pixels = GetBuffer();
        return {pixels, pixels + 4 * GetBufferWidth() * GetBufferHeight()};
    }

    // Atomic because the engine's threads may raise them while the test reads them.
    std::atomic<int> ready_count = 0, finished_count = 0;

protected:
    void NotifyTilesReady() override { ++ready_count; }
};

/// By more than rounding does.
int CountDifferences(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    // Different sizes count as one difference, and only the common length is compared after that.
    // A channel may be off by 2: 100 against 102 is equal, 100 against 103 is not.
    int count = a.size() != b.size();
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        count += std::abs(a[i] - b[i]) > 2;
    return count;
}

TEST(PDFViewImplTiled, ForgetsPagesThatAreGone) {
    const auto doc = MakePages(3);
    TiledViewer viewer(doc.get());
    viewer.FinishAll();  // with its thumbnails
    viewer.DocLock(true);
    // The former page 2 becomes page 1, so a tile or thumbnail still kept under its old page
    // number would show up as a difference from the fresh viewer.
    doc->PageRemove(doc->PageBegin());
    viewer.DocUnlock();
    viewer.UpdatePageLayout();
    const std::vector<uint8_t> shown = viewer.GetPicture();
    TiledViewer fresh(doc.get());
    EXPECT_EQ(CountDifferences(shown, fresh.GetPicture()), 0);
}

TEST(PDFViewImplTiled, ShowsWhatTheOtherEngineShows) {
    const auto doc = MakePages(6, "/Rotate 90");
    Viewer plain(doc.get(), 210, 150);
    TiledViewer tiled(doc.get(), 210, 150);
    // Applies one change to both engines through their common base, so that they go through the
    // same states in the same order.
    const auto both = [&](auto change) {
        change(plain.engine);
        change(static_cast<PDFViewImpl&>(tiled));
    };
    both([](PDFViewImpl& engine) {
        engine.SetOptions([](RasterizerOptions& options) { options.SetPathHinting(false); });
    });
    // Relies on the modes having consecutive values. The turn at the end of the loop adds up, so
    // every mode is compared at a rotation a quarter further than the one before, on top of the
    // pages' own 90 degrees.
    for (int mode = PDFView::e_single_page; mode <= PDFView::e_facing_continuous_cover; ++mode) {
        both([&](PDFViewImpl& engine) {
            engine.SetPagePresentationMode(static_cast<PDFView::PagePresentationMode>(mode));
            engine.SetCurrentPage(3);
        });
        for (const double zoom : {0.5, 1.0, 2.5}) {
            both([&](PDFViewImpl& engine) {
                engine.SetZoom(zoom);
                engine.SetVScrollPos(1e9);
                engine.SetHScrollPos(0);
                engine.SetVScrollPos(0);  // jumps from afar, and so to whole pixels
                engine.OnScroll(31, 47);
                engine.Update();
            });
            EXPECT_EQ(CountDifferences(tiled.GetPicture(), plain.GetPicture()), 0)
                << "mode " << mode << ", zoom " << zoom;
            EXPECT_EQ(tiled.GetCurrentPage(), plain.engine.GetCurrentPage());
        }
        both([](PDFViewImpl& engine) { engine.RotateClockwise(); });
    }
}

// Scrolling reuses what is already drawn, so errors could build up over many steps. Each tenth
// step compares the picture reached that way with one drawn again after a full Update.
TEST(PDFViewImplTiled, ScrollsToWhatAFreshDrawingShows) {
    const auto doc = MakePages(12);
    TiledViewer viewer(doc.get(), 160, 130);
    viewer.SetPageTransparencyGrid(true);
    viewer.SetZoom(1.37);
    // The fixed seed gives the same scrolls in every run, so a failing step can be found again by
    // its number.
    std::mt19937 random(7);
    // Gives a value from -limit to limit: for 40, a raw 100 becomes 100 % 81 = 19 and then -21.
    // The cast comes before the subtraction because the generator's numbers are unsigned and would
    // wrap around.
    const auto pick = [&random](int limit) { return static_cast<int>(random() % (2 * limit + 1)) - limit; };
    for (int i = 0; i < 200; ++i) {
        viewer.OnScroll(pick(40), pick(90));
        if (i % 3 == 0)  // the others are cut short, or go on
            viewer.Wait();
        // The area may begin left of the view and ends between two pixels, so it tests clipping
        // and rounding of a partial update as well.
        if (i % 7 == 0)
            viewer.Update(Rect(pick(50), 20, 70.5, 90.2));
        if (i % 10 == 0) {
            const std::vector<uint8_t> shown = viewer.GetPicture();
            viewer.Update();
            EXPECT_EQ(CountDifferences(shown, viewer.GetPicture()), 0) << "scroll " << i;
        }
    }
}

TEST(PDFViewImplTiled, DrawsAheadOfTheUser) {
    const auto doc = MakePages(40);
    TiledViewer viewer(doc.get());
    viewer.SetZoom(1);
    viewer.FinishAll();
    const int finished = viewer.finished_count;
    // With the lock held here, a view that counts as finished can only consist of tiles made
    // before. Five scrolls of 140 make 700 pixels, nearly five heights of 150.
    doc->Lock();  // nothing can be drawn now
    for (int i = 0; i < 5; ++i)
        viewer.OnScroll(0, 140);
    EXPECT_TRUE(viewer.IsFinishedRendering(true)) << "five views further down";
    doc->Unlock();
    viewer.FinishAll();
    // Tiles drawn ahead must not be reported as a finished view, or a host would repaint for
    // nothing.
    EXPECT_EQ(viewer.finished_count, finished) << "the view has not changed";
    doc->Lock();
    viewer.GotoLastPage();
    EXPECT_FALSE(viewer.IsFinishedRendering(true)) << "too far away to be kept";
    doc->Unlock();

    viewer.SetPagePresentationMode(PDFView::e_facing);
    viewer.SetPageViewMode(PDFView::e_fit_page);
    viewer.SetCurrentPage(11);
    viewer.FinishAll();
    doc->Lock();
    // Starting from page 11, this reaches forward by two pairs, back by one, and to the other page
    // of the first pair.
    for (const int page : {13, 15, 9, 12}) {
        viewer.SetCurrentPage(page);
        EXPECT_TRUE(viewer.IsFinishedRendering(true)) << page;
    }
    // Tiles belong to one zoom, so the kept ones cannot serve the new one and the view is
    // unfinished until the lock is released.
    viewer.SetZoom(1);
    EXPECT_FALSE(viewer.IsFinishedRendering(true));
    doc->Unlock();
}

/// Keeps what it gets, as the engine asks.
struct TileHost {
    // Registers this object's address with the engine, so the host must stay in place and outlive
    // the engine; the test declares it before its viewer for that reason.
    void ListenTo(PDFViewImplTiled& engine) {
        engine.SetWrapperCreateTileProc(
            [](void* data, const Tile& tile) {
                auto& tiles = static_cast<TileHost*>(data)->tiles;
                // Thumbnails and unfinished tiles are skipped. The pixels are copied, and a tile
                // drawn again replaces the older one under the same page and id.
                if (tile.thumb_page == 0 && tile.is_final)
                    tiles[{
                        tile.page_num, tile.id
                    }] = {tile, {tile.pixels, tile.pixels + 4 * tile.width * tile.height}};
            },
            this);
        engine.SetWrapperRemoveTileProc(
            [](void* data, int page_num, int64_t id, int thumb_page) {
                if (thumb_page == 0)
                    std::erase_if(static_cast<TileHost*>(data)->tiles, [&](const auto& tile) {
                        // Negative numbers are wildcards: page -1 removes everything, page 4 with
                        // id -1 removes all of page 4, and page 4 with id 7 removes that tile
                        // alone.
                        return page_num < 0 || (tile.first.first == page_num && (id < 0 || tile.first.second == id));
                    });
            },
            this);
    }

    std::map<std::pair<int, int64_t>, std::pair<Tile, std::vector<uint8_t>>> tiles;
};

TEST(PDFViewImplTiled, GivesItsTilesToAHost) {
    const auto doc = MakePages(200);
    TiledViewer own(doc.get(), 200, 150);
    TileHost host;
    TiledViewer viewer(doc.get(), 200, 150, PDFViewImplTiled::e_hosts_tiles);
    host.ListenTo(viewer);
    size_t most = 0;
    // The steps of three end exactly at page 199, the page the other viewer is set to below. The
    // largest number of tiles held at any stop shows that old ones are handed back on the way.
    for (int page = 1; page <= 200; page += 3) {
        viewer.SetCurrentPage(page);
        viewer.FinishAll();
        most = std::max(most, host.tiles.size());
    }
    EXPECT_LE(most, 45u) << "about twelve views";
    EXPECT_EQ(viewer.GetBuffer(), nullptr);

    own.SetCurrentPage(199);
    const std::vector<uint8_t> expected = own.GetPicture();
    // Tiles are placed on the canvas, so the scroll position has to be taken off to find their
    // place in the view: with left = 30, column 5 of a tile at x = 100 lands at 75.
    const int left = static_cast<int>(own.GetHScrollPos()), top = static_cast<int>(std::round(own.GetVScrollPos()));
    // Starts out as zeros, so a place that no tile covers differs from the expected picture.
    std::vector<uint8_t> shown(expected.size());
    for (const auto& [key, entry] : host.tiles) {
        const auto& [tile, pixels] = entry;
        EXPECT_LE(tile.width, tile.size);
        // Ids count the tiles row by row: with three columns, the tile at x = 100, y = 200 has id
        // 2 * 3 + 1 = 7.
        EXPECT_EQ(tile.id, tile.y / 100 * tile.columns + tile.x / 100);
        for (int y = 0; y < tile.height; ++y)
            for (int x = 0; x < tile.width; ++x)
                if (const int64_t to_x = tile.x + x - left, to_y = tile.y + y - top;
                    to_x >= 0 && to_x < 200 && to_y >= 0 && to_y < 150)
                    std::copy_n(&pixels[4 * (y * tile.width + x)], 4, &shown[4 * (to_y * 200 + to_x)]);
    }
    EXPECT_EQ(CountDifferences(shown, expected), 0);
    doc->Lock();
    viewer.SetZoom(3);
    // The old tiles are taken back during SetZoom itself, without waiting for the document's lock.
    EXPECT_TRUE(host.tiles.empty());
    doc->Unlock();
}

TEST(PDFViewImplTiled, DrawsAgainWhatHasChanged) {
    const auto doc = MakePages(2,
                               "/Annots [<</Type /Annot /Subtype /Square /Rect [50 50 100 100] /C [1 0 0] "
                               "/IC [1 0 0]>>]");
    TiledViewer viewer(doc.get(), 320, 320);
    // The page is 300 wide on a canvas of 320, which leaves a margin of 10, so this pixel shows
    // page point (75, 75), the middle of the red square. The byte read is blue: 0 while the square
    // is shown, 255 for the light rectangle beneath it.
    const auto get_pixel = [&] { return viewer.GetPicture()[4 * (235 * 320 + 85)]; };
    viewer.SetPagePresentationMode(PDFView::e_single_page);
    viewer.SetZoom(1);
    viewer.FinishAll();
    EXPECT_EQ(get_pixel(), 0);
    const auto hide = [&](int page, bool is_hidden) {
        Annot(doc->GetPage(page).GetAnnot(0)).SetFlag(Annot::e_hidden, is_hidden);
    };
    {
        // A change under this lock stays out of the picture until Update names it, whereas the one
        // under LockDocForEdit further down shows without any Update.
        const PDFDocLock lock = viewer.LockDocScoped();
        hide(1, true);
        hide(2, true);
    }
    EXPECT_EQ(get_pixel(), 0) << "until the host asks";
    viewer.Update(Annot(doc->GetPage(1).GetAnnot(0)), 1);
    EXPECT_NE(get_pixel(), 0);
    // Page 2 is not in view here, so the update has to reach tiles that were drawn ahead of time.
    viewer.Update(Annot(doc->GetPage(2).GetAnnot(0)), 2);
    viewer.SetCurrentPage(2);
    EXPECT_NE(get_pixel(), 0) << "a page that was drawn ahead";
    {
        const PDFDocLock lock = viewer.LockDocForEdit();
        hide(2, false);
    }
    EXPECT_EQ(get_pixel(), 0) << "by itself";
    viewer.SetOptions([](RasterizerOptions& options) { options.SetDrawAnnotations(false); });
    viewer.Update();
    EXPECT_NE(get_pixel(), 0);
}

TEST(PDFViewImplTiled, TintsSelectedTextOnce) {
    const auto doc = MakePages(3);
    TiledViewer viewer(doc.get(), 320, 320);
    viewer.SetZoom(1);
    const std::vector<uint8_t> before = viewer.GetPicture();
    EXPECT_TRUE(viewer.SelectAll());
    std::vector<uint8_t> selected = viewer.GetPicture();
    const auto count_tinted = [&] {
        int count = 0;
        // Counts pixels whose blue was full before and which now have exactly the tinted colour;
        // the bytes come in the order blue, green, red.
        for (size_t i = 0; i < selected.size(); i += 4)
            count += before[i] == 255 && selected[i] == 218 && selected[i + 1] == 193 && selected[i + 2] == 153;
        return count;
    };
    EXPECT_GT(count_tinted(), 500);
    // Reading the buffer again must not tint it again, hence the exact comparison without
    // tolerance.
    EXPECT_EQ(viewer.GetPicture(), selected);
    // Part of the view is redrawn and then scrolled out and back, so old and new pixels meet;
    // tinting either of them twice or not at all would break the equality below.
    viewer.Update(Rect(30, 30, 90, 60));
    viewer.OnScroll(0, 50);
    viewer.GetPicture();
    viewer.OnScroll(0, -50);
    EXPECT_EQ(viewer.GetPicture(), selected);
    viewer.ClearSelection();
    EXPECT_EQ(viewer.GetPicture(), before);
}

TEST(PDFViewImplTiled, ShowsThumbnailsUntilTheTilesAreThere) {
    const auto doc = MakeTextDoc({"1 0 0 rg 0 150 150 150 re f", "0 0 1 rg 0 0 300 300 re f"});
    // Declared before the viewer, whose threads may still call back with its address until the
    // viewer is destroyed.
    std::atomic<int> thumb_count = 0;
    TiledViewer viewer(doc.get(), 320, 320);
    viewer.SetZoom(1);
    const auto get_pixel = [&](int x, int y) {
        const uint8_t* const pixel = viewer.GetBuffer() + 4 * (y * 320 + x);
        return pixel[2] << 16 | pixel[1] << 8 | pixel[0];
    };
    viewer.SetWrapperCreateTileProc(
        [](void* data, const Tile& tile) { *static_cast<std::atomic<int>*>(data) += tile.thumb_page > 0; },
        &thumb_count);
    EXPECT_NE(viewer.GetBuffer(), nullptr);
    viewer.FinishAll();
    // The margin is 10 pixels, so (60, 60) lies in the upper left quarter of page 1, the red one.
    // After the clockwise turn that quarter is at the upper right, where (260, 60) looks, while
    // (5, 5) stays in the margin.
    EXPECT_EQ(get_pixel(60, 60), 0xFF0000);
    EXPECT_TRUE(WaitUntil([&] { return thumb_count >= 2; }));

    doc->Lock();  // nothing can be drawn now, and a quarter turn is needed
    viewer.RotateClockwise();
    viewer.WaitForProgressiveDelay();
    EXPECT_EQ(get_pixel(260, 60), 0xFF0000);
    EXPECT_EQ(get_pixel(60, 60), 0xFFFFFF);
    EXPECT_EQ(get_pixel(5, 5), 0xBEBEBE);
    // Thumbnails fill the view but do not finish it; the real tiles are still owed.
    EXPECT_FALSE(viewer.IsFinishedRendering(true));
    doc->Unlock();
    viewer.FinishView();
    EXPECT_EQ(get_pixel(260, 60), 0xFF0000);
}

TEST(PDFViewImplTiled, KnowsWhereItsPagesLie) {
    const auto doc = MakePages(9);
    TiledViewer viewer(doc.get(), 1000, 800);
    viewer.SetPagePresentationMode(PDFView::e_single_page);
    viewer.SetZoom(1);  // a canvas of 320 by 320
    // The canvas is smaller than the view and is widened to it, with the page centred: (1000 -
    // 300) / 2 = 350 from the left and (800 - 300) / 2 = 250 from the top.
    EXPECT_EQ(viewer.GetTileCanvasWidth(), 1000);
    EXPECT_EQ(viewer.GetHScrollPos(), 0);
    const auto pages = viewer.GetPageRects(viewer.GetVisibleCanvasRect());
    ASSERT_EQ(pages.size(), 1u);
    EXPECT_EQ(pages[0].rect, CommonRect(350, 250, 650, 550));
    viewer.SetPageRefViewMode(PDFView::e_fit_height);
    // Setting e_zoom as the reference mode leaves the former one in place.
    viewer.SetPageRefViewMode(PDFView::e_zoom);
    EXPECT_EQ(viewer.GetPageRefViewMode(), PDFView::e_fit_height);
}

TEST(PDFViewImplTiled, TakesViewsAndCanvasesOfAnySize) {
    const auto doc = MakePages(3000);
    TiledViewer viewer(doc.get(), 1, 300);
    EXPECT_FALSE(viewer.GetPicture().empty());
    viewer.OnSize(300, 1);
    EXPECT_FALSE(viewer.GetPicture().empty());
    viewer.OnSize(300, 200);
    viewer.SetZoom(500);  // a canvas of 450 million pixels, six times as many as an int would count in a column
    // Gaps of 2,000,000 between 3000 pages add up to about 6,000,000,000, beyond the 4,294,967,296
    // checked below, so positions need 64 bits.
    viewer.SetPageSpacing(0, 2000000, 0, 0);
    viewer.Update();
    viewer.GotoLastPage();
    EXPECT_GT(viewer.GetTileCanvasHeight(), int64_t{1} << 32);
    EXPECT_FALSE(viewer.GetPicture().empty());
    // An empty view has no buffer at all, which is why GetPicture is not called here.
    viewer.OnSize(0, 0);
    EXPECT_EQ(viewer.GetBuffer(), nullptr);
}

TEST(PDFViewImplTiled, DrawsAsTheOtherEngineWithoutTiles) {
    const auto doc = MakePages(3);
    TiledViewer viewer(doc.get(), 200, 150, PDFViewImplTiled::e_no_tiles);
    Viewer plain(doc.get());
    viewer.OnScroll(0, 33);
    plain.engine.OnScroll(0, 33);
    // Without tiles the pictures must agree to the byte, and no tiles may be announced.
    EXPECT_EQ(viewer.GetPicture(), plain.GetPicture());
    EXPECT_EQ(viewer.ready_count, 0);
}

// Checks no pixels: it passes if viewers can be destroyed in any state without a crash or a hang.
// The documents are shared by all rounds, so a lock left behind by one viewer would stall the
// next.
TEST(PDFViewImplTiled, EndsAtAnyMoment) {
    std::mt19937 random(11);
    const auto first = MakePages(3), second = MakePages(6);
    for (int i = 0; i < 100; ++i) {
        TiledViewer viewer((i % 2 ? first : second).get());
        std::atomic<bool> has_ended = false;
        std::thread worker([&] {
            while (!has_ended) {
                viewer.WorkerStep();
                std::this_thread::sleep_for(std::chrono::microseconds(100));
            }
        });
        viewer.SetFindTextProc([](bool, std::unique_ptr<PDFView::Selection>, void*) {}, nullptr);
        // Takes 0 to 8 steps, so some viewers end right after they were set up. The random pauses
        // let the steps fall into different stages of the drawing.
        for (unsigned step = random() % 9; step > 0; --step) {
            std::this_thread::sleep_for(std::chrono::microseconds(random() % 800));
            switch (random() % 10) {
                case 0:
                    viewer.FindTextAsync("needle", false, false, random() % 2, false);
                    break;
                case 1:
                    viewer.OnScroll(0, 70);
                    break;
                case 2:
                    viewer.SetZoom(1 + random() % 3);
                    break;
                case 3:
                    viewer.CloseDoc();
                    break;
                case 4:
                    viewer.SetDoc(second.get());
                    viewer.Update();
                    break;
                case 5:
                    viewer.SelectAll();
                    viewer.GetBuffer();
                    break;
                case 6:
                    // The returned lock is dropped at once, so this takes and releases the
                    // document for editing in one go.
                    viewer.LockDocForEdit();
                    break;
                case 7:
                    viewer.SetPagePresentationMode(static_cast<PDFView::PagePresentationMode>(1 + random() % 6));
                    break;
                case 8:
                    viewer.GetThumbAsync(
                        2, [](int, bool, const uint8_t*, int, int, void*) {}, nullptr);
                    break;
                default:
                    viewer.RequestRendering();
                    viewer.GetBuffer();
                    break;
            }
        }
        // The worker uses the viewer and the flag by reference, so it must be joined before both
        // go out of scope at the end of the round.
        has_ended = true;
        worker.join();
    }
}

}  // namespace
}  // namespace vnx::PDF
