// What metafiles look like as pages, as another program draws them.

#include "EMF2PDF/Bitmaps/EMF_Transfer.h"
#include "EMF2PDF/EMF2PDF.h"
#include "EMF2PDF/MakeMetafile.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/PDFDoc.h"
#include "SDF/Damage.h"
#include "Support/Bytes.h"
#include "Support/DocChecks.h"
#include "Support/DrawingChecks.h"
#include "Support/Expect.h"
#include "Support/Repeated.h"

namespace vnx::PDF::EMF {
namespace {

using namespace vnx::Test;

// Stock objects are numbered from 0x80000000 upwards, so the black brush is 0x80000004. The
// constants are int64_t because such numbers don't fit in a signed 32-bit int and have to stay
// positive until they are written as a word of a record.
constexpr int64_t e_stock = 0x80000000, e_black_brush = e_stock + 4, e_gray_brush = e_stock + 2,
                  e_no_brush = e_stock + 5, e_no_pen = e_stock + 8;

/// Draws the metafile on a new page of 100 points square.
Page AddPage(PDFDoc& doc, const std::string& metafile) {
    // The page and the target rectangle have the same size, and a metafile from MakeMetafile shows
    // 100 by 100 pixels of its device. One pixel therefore becomes one point, and coordinates in
    // records can be compared directly with those in shades.
    const Page page = doc.PageCreate({0, 0, 100, 100});
    EMF_ConversionSettings settings;
    settings.m_rect = {0, 0, 100, 100};
    EMF2PDF::Run(page, AsBytes(metafile), settings);
    doc.PagePushBack(page);
    return page;
}

// A shade is an x, a y counted from the top of the page, and a brightness from 0 for black to 10
// for white; the gray 0x808080 counts as 5. The shades are usually picked in pairs, just inside
// and just outside an edge, so that a shifted or scaled drawing fails.
struct Case {
    const char* what;
    std::string records;
    std::initializer_list<Shade> shades;
    int left = 0, top = 0;  ///< of what the metafile shows of its device
};

// Each case gets a folder and a document of its own, so fonts, bitmaps or notes of one case can't
// influence the next. The notes have to be empty as well: a drawing that looks right but brings a
// complaint fails.
void ExpectDrawn(std::initializer_list<Case> cases) {
    for (const Case& c : cases) {
        const TempFolder folder;
        PDFDoc doc;
        AddPage(doc, MakeMetafile(c.records, c.left, c.top));
        EXPECT_EQ(NotesOf(doc), "") << c.what;
        ExpectShades(c.what, SaveIn(folder, doc), c.shades);
    }
}

std::string Select(int64_t object) { return Record(EMR::SELECTOBJECT, {object}); }
std::string Box(int left, int top, int right, int bottom) { return Record(EMR::RECTANGLE, {left, top, right, bottom}); }
std::string MapMode(int mode) { return Record(EMR::SETMAPMODE, {mode}); }

// The pen is taken away so that a box is nothing but its filling. With a pen, an outline would add
// to its edges and spoil the shades that are taken close to them.
const std::string fill_black = Select(e_no_pen) + Select(e_black_brush);
// -1 is relative and goes back to the latest saved state; a positive number would name a certain
// level.
const std::string save = Record(EMR::SAVEDC), restore = Record(EMR::RESTOREDC, {-1});
const std::string whole_page = Box(0, 0, 100, 100);

// Builds the region as a header of 32 bytes and then 16 bytes per rectangle: two rectangles make
// 64 bytes in all. The bounds in the header stay 0, so a reader that trusted them would clip
// everything away. Mode 5 replaces the present clip instead of combining with it.
std::string ClipToRegion(int mode, std::initializer_list<std::initializer_list<int64_t>> rects) {
    std::string data = Words({32, 1, int64_t(rects.size()), int64_t(16 * rects.size()), 0, 0, 0, 0});
    for (const auto& rect : rects)
        data += Words(rect);
    return Record(EMR::EXTSELECTCLIPRGN, {int64_t(data.size()), mode}, data);
}

// Numbers such as 0x41200000 are the bits of a float, here 10. In the case with a pen, a width of
// 2 grows to 20 and the line at y = 5 moves to 50, so it covers 40 to 60; the shades at 38, 42, 58
// and 62 stand on both sides of its edges.
TEST(EMF2PDF, MapsCoordinates) {
    // The other cases with a box aim at this same place by other units. In tenths of a millimetre,
    // 200 becomes 20, as the device has one pixel per millimetre; from an origin of -300, -280
    // becomes 20. With extents of 1000 and 100, 200 also becomes 20, provided that the later
    // extent with a 0 in it is ignored as a whole; its 10 would stretch the height.
    const std::string box = Box(20, 30, 40, 60);
    // clang-format off
    ExpectDrawn({
        {"pixels", fill_black + box, {{30, 45, 0}, {30, 28, 10}, {18, 45, 10}, {42, 45, 10}, {30, 62, 10}}},
        {"a frame that begins elsewhere", fill_black + Box(-280, -270, -260, -240), {{30, 45, 0}, {18, 45, 10}},
         -300, -300},
        {"tenths of a millimetre, upward", MapMode(2) + fill_black + Box(200, -300, 400, -600),
         {{30, 45, 0}, {30, 28, 10}, {42, 45, 10}}},
        {"extents of its own, none of them 0",
         MapMode(8) + Record(EMR::SETWINDOWEXTEX, {1000, 1000}) + Record(EMR::SETWINDOWEXTEX, {0, 10}) +
             Record(EMR::SETVIEWPORTEXTEX, {100, 100}) + fill_black + Box(200, 300, 400, 600),
         {{30, 45, 0}, {42, 45, 10}}},
        {"a width of the world", Record(EMR::SETWORLDTRANSFORM, {0x41200000, 0, 0, 0x41200000, 0, 0}) +
                                     Record(EMR::CREATEPEN, {1, 0, 2, 0, 0}) + Select(1) + Record(EMR::MOVETOEX, {0, 5}) +
                                     Record(EMR::LINETO, {10, 5}),
         {{50, 42, 0}, {50, 58, 0}, {50, 38, 10}, {50, 62, 10}}},
        {"pixels of a world that was set before",
         Record(EMR::SETWORLDTRANSFORM, {0x41200000, 0, 0, 0x41200000, 0, 0}) + MapMode(1) + fill_black + Box(2, 3, 4, 6),
         {{30, 45, 0}, {3, 5, 10}, {42, 45, 10}}},
    });
    // clang-format on
}

// The box lies at y from -30 to -10, above a frame that begins at 0. If y goes down, its middle is
// 80 from the top of what is shown, which begins at -100; if the picture is turned upright, it is
// 100 - 80 = 20. The extents of 9 and 9 cancel out, so they change the direction that is assumed
// but not the scale.
TEST(EMF2PDF, TurnsUprightWhatStandsAboveItsFrame) {
    const std::string extents = Record(EMR::SETWINDOWEXTEX, {9, 9}) + Record(EMR::SETVIEWPORTEXTEX, {9, 9});
    const struct {
        const char* what;
        std::string records;
        int middle;  ///< of the drawing, from the top
    } cases[] = {
        {"no extent of the viewport",    MapMode(8),           20},
        {"one that goes down",           MapMode(8) + extents, 80},
        {"pixels, which always go down", MapMode(1),           80},
    };
    for (const auto& c : cases) {
        const TempFolder folder;
        PDFDoc doc;
        std::string metafile = MakeMetafile(c.records + fill_black + Box(20, -30, 80, -10), 0, -100);
        // The frame follows the type, the size and the bounds of the header, 4 + 4 + 16 = 24
        // bytes. It is in hundredths of a millimetre, so 10'000 stands for 100 pixels of this
        // device. The bounds keep their top of -100, and so the two disagree.
        metafile.replace(24, 16, Words({0, 0, 10'000, 10'000}));  // the frame
        AddPage(doc, metafile);
        // The second shade is the mirror image of the first and has to be white. Without it, a
        // drawing that covered both places would pass.
        ExpectShades(c.what, SaveIn(folder, doc),
                     {
                         Shade{50, c.middle,       0 },
                         Shade{50, 100 - c.middle, 10}
        });
    }
}

// Regions are in device pixels and don't follow the frame by themselves: with an origin of -300,
// -290 to -250 becomes 10 to 50, and the offset of 20 moves that down to 30 to 70. An empty
// intersection has to hide everything rather than count as no clip, while a record with mode 5 and
// no region data removes the clip. The header counts as the first record, so two selections and 20
// comments make the clip the 24th.
TEST(EMF2PDF, ClipsAsStatesWantIt) {
    // clang-format off
    ExpectDrawn({
        {"two rectangles", fill_black + ClipToRegion(5, {{10, 10, 30, 90}, {60, 10, 80, 90}}) + whole_page,
         {{20, 50, 0}, {45, 50, 10}, {70, 50, 0}, {90, 50, 10}}},
        {"the 24th record", fill_black + Repeated(Record(EMR::COMMENT, {0}), 20) + ClipToRegion(5, {{10, 10, 30, 90}}) + whole_page,
         {{20, 50, 0}, {45, 50, 10}}},
        {"an excluded one", fill_black + Record(EMR::EXCLUDECLIPRECT, {30, 30, 70, 70}) + whole_page,
         {{50, 50, 10}, {10, 50, 0}, {90, 90, 0}}},
        {"a saved one is replaced, and comes back",
         fill_black + Record(EMR::INTERSECTCLIPRECT, {0, 0, 30, 100}) + save + ClipToRegion(5, {{60, 0, 80, 50}}) +
             whole_page + restore + Box(0, 50, 100, 100),
         {{70, 25, 0}, {15, 25, 10}, {15, 75, 0}, {70, 75, 10}}},
        {"nothing is left, until the clip goes",
         fill_black + Record(EMR::INTERSECTCLIPRECT, {0, 0, 30, 100}) + Record(EMR::INTERSECTCLIPRECT, {50, 0, 60, 100}) +
             whole_page + Record(EMR::EXTSELECTCLIPRGN, {0, 5}) + Box(0, 50, 100, 100),
         {{15, 25, 10}, {55, 25, 10}, {55, 75, 0}}},
        {"in pixels of a device whose frame begins elsewhere, and moved down",
         fill_black + ClipToRegion(5, {{-290, -290, -250, -250}}) + Record(EMR::OFFSETCLIPRGN, {0, 20}) +
             Box(-300, -300, -200, -200),
         {{20, 20, 10}, {20, 40, 0}, {40, 65, 0}, {60, 40, 10}}, -300, -300},
        {"a path that later figures don't replace",
         fill_black + Record(EMR::BEGINPATH) + Box(0, 0, 50, 50) + Record(EMR::ENDPATH) + Select(e_no_brush) +
             Box(60, 60, 90, 90) + Select(e_black_brush) + Record(EMR::SELECTCLIPPATH, {5}) + whole_page,
         {{25, 25, 0}, {75, 75, 10}}},
    });
    // clang-format on
}

/// Straight ones, from corner to corner.
std::string Curves(const std::vector<Point>& corners) {
    // A point takes one word, with x in the low half and y in the high half. x must not be
    // negative, as its sign bits would run into y.
    std::string points;
    // The control points lie on the corners themselves, which makes every curve a straight line
    // whose place is easy to foretell.
    for (const Point& corner : corners)
        for (int i = 0; i < (points.empty() ? 1 : 3); ++i)
            points += Words({int(corner.x) | int(corner.y) << 16});
    // The count is that of points, not of bytes or curves, hence the division by the 4 bytes of a
    // point.
    return Record(EMR::POLYBEZIER16, {0, 0, 99, 99, int64_t(points.size() / 4)}, points);
}

// The pie shows that radials are true directions: its second one rises at 45 degrees from the
// centre at (50, 50), so (58, 44) is inside and (52, 43) outside, however flat the ellipse is. Pen
// style 0x2200 means flat ends and mitred joins; a line from 30 to 70 must then leave 25 and 75
// white although it is 20 wide. Own dashes of 10 and gaps of 15 double with the world to 20 and
// 30, so black begins at 0 and again at 50.
TEST(EMF2PDF, DrawsFigures) {
    // clang-format off
    ExpectDrawn({
        {"a circle by equal radials", fill_black + Record(EMR::CHORD, {20, 20, 80, 80, 100, 50, 100, 50}),
         {{50, 50, 0}, {24, 50, 0}, {50, 76, 0}, {24, 24, 10}}},
        {"a pie of a flat ellipse, up to its radial",
         fill_black + Record(EMR::PIE, {0, 40, 100, 60, 100, 50, 100, 0}),
         {{58, 44, 0}, {80, 46, 0}, {52, 43, 10}, {40, 47, 10}, {60, 53, 10}}},
        {"an ellipse that is turned",
         fill_black + Record(EMR::SETWORLDTRANSFORM, {0, 0x3F800000, -0x40800000, 0, 0x42C80000, 0}) +
             Record(EMR::ELLIPSE, {0, 40, 100, 60}),
         {{50, 10, 0}, {50, 90, 0}, {10, 50, 10}}},
        {"a rounded box", fill_black + Record(EMR::ROUNDRECT, {10, 10, 90, 90, 40, 40}),
         {{12, 12, 10}, {50, 12, 0}, {12, 50, 0}, {88, 88, 10}, {50, 88, 0}}},
        {"a path with a hole, and a pixel drawn before it is filled",
         fill_black + Record(EMR::BEGINPATH) + whole_page + Box(25, 25, 75, 75) +
             Record(EMR::SETPIXELV, {50, 50, 0x808080}) + Record(EMR::ENDPATH) + Record(EMR::FILLPATH),
         {{10, 10, 0}, {40, 40, 10}, {50, 50, 5}, {90, 90, 0}}},
        {"a polyline of short points",
         Record(EMR::CREATEPEN, {1, 0, 6, 0, 0}) + Select(1) +
             Record(EMR::POLYLINE16, {0, 0, 99, 99, 3, 10 | 10 << 16, 90 | 10 << 16, 90 | 90 << 16}),
         {{50, 10, 0}, {90, 50, 0}, {50, 50, 10}}},
        {"points of all kinds, whose figure stays open",
         Record(EMR::CREATEPEN, {1, 0, 6, 0, 0}) + Select(1) +
             Record(EMR::POLYDRAW16, {0, 0, 99, 99, 3, 10 | 10 << 16, 90 | 10 << 16, 90 | 90 << 16}, "\6\2\2"),
         {{50, 10, 0}, {90, 50, 0}, {50, 50, 10}}},
        {"a wide line that ends flat", Record(EMR::CREATEPEN, {1, 0x2200, 20, 0, 0}) + Select(1) +
             Record(EMR::POLYLINE16, {0, 0, 99, 99, 2, 30 | 50 << 16, 70 | 50 << 16}),
         {{25, 50, 10}, {35, 50, 0}, {75, 50, 10}}},
        {"curves that end where they began have no gap there",
         Record(EMR::CREATEPEN, {1, 0x2200, 20, 0, 0}) + Select(1) + Curves({{30, 30}, {70, 30}, {70, 70}, {30, 30}}),
         {{22, 22, 0}, {50, 30, 0}, {30, 60, 10}}},
        {"curves that only pass there stay open", Record(EMR::CREATEPEN, {1, 0x2200, 6, 0, 0}) + Select(1) +
             Curves({{30, 30}, {30, 30}, {70, 30}, {70, 70}}),
         {{50, 30, 0}, {70, 50, 0}, {50, 50, 10}}},
        {"a wide dotted line", Record(EMR::CREATEPEN, {1, 2, 10, 0, 0}) + Select(1) +
             Record(EMR::POLYLINE16, {0, 0, 99, 99, 2, 10 | 50 << 16, 99 | 50 << 16}),
         {{15, 50, 0}, {30, 50, 10}, {45, 50, 0}, {60, 50, 10}}},
        {"a wide line with dashes of its own, enlarged",
         Record(EMR::SETWORLDTRANSFORM, {0x40000000, 0, 0, 0x40000000, 0, 0}) +
             Record(EMR::EXTCREATEPEN, {1, 0, 0, 0, 0, 0x10207, 5, 0, 0, 0, 2, 10, 15}) + Select(1) +
             Record(EMR::POLYLINE16, {0, 0, 99, 99, 2, 25 << 16, 50 | 25 << 16}),
         {{10, 50, 0}, {35, 50, 10}, {60, 50, 0}, {85, 50, 10}}},
    });
    // clang-format on
}

// ---- Bitmaps

std::string Info(int width, int height, int bits, int compression = 0, const std::string& table = "", int size = 0) {
    // The planes and the bits per pixel share a word, so the bits go into its upper half. A
    // negative height says that the rows begin at the top. The size in bytes may stay 0 for plain
    // pixels, but a JPEG needs it, as nothing else in the header tells its length.
    return Words({40, width, height, 1 | bits << 16, compression, size, 0, 0, 0, 0}) + table;
}

// Entry 0 is black and entry 1 is white, 4 bytes each. Together with the 40 bytes of the header,
// this gives the 48 that one of the pattern brushes below counts on.
const std::string black_and_white = Words({0, 0xFFFFFF});

/// 10 pixels square, white but for the upper left quarter.
std::string Corner24(bool is_top_down) {
    // Ten pixels of 3 bytes take 30, and rows are padded to 32, which gives 320 bytes in all. 15
    // bytes are the 5 black pixels on the left. Without a negative height, the first row is the
    // lowest, so the upper half is in rows 5 to 9.
    std::string pixels;
    for (int row = 0; row < 10; ++row)
        for (int byte = 0; byte < 32; ++byte)
            pixels += (is_top_down ? row < 5 : row >= 5) && byte < 15 ? '\0' : '\xFF';
    return pixels;
}

/// The same in black and white; or turned to white on black.
std::string Corner1(bool is_inverted = false) {
    // The highest bit is the leftmost pixel: 0x07, 0xC0 is five zeros and then five ones, which is
    // black on the left and white on the right. Rows are padded to 4 bytes and begin at the
    // bottom, so those below 5 are the plain lower half.
    std::string pixels;
    for (int row = 0; row < 10; ++row)
        pixels += is_inverted ? Bytes({row < 5 ? 0 : 0xF8, 0, 0, 0}) : Bytes({row < 5 ? 0xFF : 0x07, 0xC0, 0, 0});
    return pixels;
}

// Draws a square of `side` source pixels over the width of the page. A negative `height` turns the
// picture over and makes it extend upwards from `top`.
std::string Stretch(uint32_t rop, const std::string& info, const std::string& pixels, int side = 10, int top = 0,
                    int height = 100) {
    // The offsets count from the start of the record: 8 bytes for type and size and 18 fields of 4
    // make 80. Whoever adds a field has to raise this number, or the header of the bitmap is read
    // from the wrong place.
    const int64_t at = 80, size = info.size();
    return Record(
        EMR::STRETCHDIBITS,
        {0, 0, 99, 99, 0, top, 0, 0, side, side, at, size, at + size, int64_t(pixels.size()), 0, rop, 100, height},
        info + pixels);
}

// Covers the whole page without a source bitmap; all its offsets and sizes are 0. It suits
// operations that need just the brush and what is on the page.
std::string Blit(uint32_t rop) {
    return Record(EMR::BITBLT, {0, 0, 99, 99, 0, 0, 100, 100, rop, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
}

// All the encodings describe the same picture, so one list of shades serves for most of them. The
// black quarter isn't symmetrical from top to bottom or from left to right, so a wrong order of
// rows or pixels shows at once.
TEST(EMF2PDF, DrawsBitmapsUpright) {
    const std::initializer_list<Shade> corner = {
        {25, 25, 0 },
        {75, 25, 10},
        {25, 75, 10},
        {75, 75, 10}
    };
    const std::string jpeg = Python(
        "i = Image.new('RGB', (16, 16), 'white'); i.paste('black', (0, 0, 8, 8)); "
        "out(written(i, 'jpeg'))");
    // Each colour has 5 bits, so white is 0x7FFF, with its low byte first. A row of 20 bytes is a
    // multiple of 4 already and needs no padding.
    std::string short_colors;
    for (int row = 0; row < 10; ++row)
        for (int x = 0; x < 10; ++x)
            short_colors += row >= 5 && x < 5 ? Bytes({0, 0}) : Bytes({0xFF, 0x7F});
    // A plain row is a run of ten pixels of colour 1 and the end of the line, 0, 0. The other rows
    // have a run of five black pixels and then 0, 5 for five pixels given one by one; as their
    // number is odd, a byte of padding comes before the end of the line.
    std::string runs;
    for (int row = 0; row < 10; ++row)
        runs += row < 5 ? Bytes({10, 1, 0, 0}) : Bytes({5, 0, 0, 5, 1, 1, 1, 1, 1, 0, 0, 0});
    // clang-format off
    ExpectDrawn({
        {"24 bits, from the bottom", Stretch(e_src_copy, Info(10, 10, 24), Corner24(false)), corner},
        {"from the top", Stretch(e_src_copy, Info(10, -10, 24), Corner24(true)), corner},
        {"1 bit", Stretch(e_src_copy, Info(10, 10, 1, 0, black_and_white), Corner1()), corner},
        {"16 bits", Stretch(e_src_copy, Info(10, 10, 16), short_colors), corner},
        {"runs of 8 bits", Stretch(e_src_copy, Info(10, 10, 8, 1, black_and_white), runs), corner},
        {"a JPEG file", Stretch(e_src_copy, Info(16, 16, 0, 4, "", int(jpeg.size())), jpeg, 16), corner},
        {"upside down", Stretch(e_src_copy, Info(10, 10, 24), Corner24(false), 10, 100, -100),
         {{25, 75, 0}, {25, 25, 10}, {75, 75, 10}}},
        {"upright where y points up",
         MapMode(2) + Record(EMR::SETWORLDTRANSFORM, {0x41200000, 0, 0, 0x41200000, 0, 0}) +
             Stretch(e_src_copy, Info(10, 10, 24), Corner24(false), 10, 0, -100),
         corner},
        {"a source that reaches beyond the bitmap",
         Stretch(e_src_copy, Info(10, 10, 24), Corner24(false), 20),  // its lower left quarter is the bitmap
         {{12, 62, 0}, {40, 62, 10}, {25, 25, 10}}},
    });
    // clang-format on
}

TEST(EMF2PDF, CopiesAPartOfABitmap) {
    const std::string info = Info(10, 10, 24);
    // This record gives no size for the source, just where it begins. The bitmap's header is at 8
    // + 23 * 4 = 100 and its pixels at 140. The first case expects ten pixels to cover 100, so
    // what is left of the bitmap is stretched when the target is larger; at a size of 4, one pixel
    // stays one pixel.
    const auto copy = [&](int size, int x, int y) {
        return Record(EMR::BITBLT,
                      {0, 0, 99, 99, 0, 0, size, size, e_src_copy, x, y, 0, 0, 0, 0, 0, 0, 0, 0, 100, 40, 140, 320},
                      info + Corner24(false));
    };
    // clang-format off
    ExpectDrawn({
        {"all of it", copy(100, 0, 0), {{25, 25, 0}, {75, 25, 10}, {25, 75, 10}}},
        {"its black corner", copy(4, 1, 1), {{2, 2, 0}, {3, 3, 0}, {6, 6, 10}}},
        {"its right half", copy(100, 5, 0), {{25, 25, 10}, {75, 25, 10}}},
    });
    // clang-format on
}

// The pen is white for XOR, as black would change nothing, and black for NOT XOR, which then
// inverts as well. The line is 20 wide and crosses from the white upper half into the black lower
// half, so both results can be seen in one drawing.
TEST(EMF2PDF, MixesColoursWithWhatLiesBeneath) {
    const auto lines = [](int mode, int color) {
        return fill_black + Box(0, 50, 100, 100) + Record(EMR::CREATEPEN, {1, 0, 20, 0, color}) + Select(1) +
               Record(EMR::SETROP2, {mode}) + Record(EMR::MOVETOEX, {50, 0}) + Record(EMR::LINETO, {50, 100});
    };
    // clang-format off
    ExpectDrawn({
        {"XOR", lines(7, 0xFFFFFF), {{50, 25, 0}, {50, 75, 10}, {20, 25, 10}, {20, 75, 0}}},
        {"NOT", lines(6, 0), {{50, 25, 0}, {50, 75, 10}}},
        {"NOT XOR", lines(10, 0), {{50, 25, 0}, {50, 75, 10}}},
    });
    // clang-format on
    PDFDoc doc;
    // The same mode is used twice on purpose: it brings a note, and the note must not be repeated
    // for every record that needs it.
    AddPage(doc, MakeMetafile(lines(5, 0) + lines(5, 0)));
    EXPECT_EQ(std::ranges::count(NotesOf(doc), '\n'), 1);
}

TEST(EMF2PDF, LeavesOutTheColourThatDoesNotShow) {
    const std::string info = Info(10, 10, 24);
    // Two more fields than in a plain copy, the width and the height of the source, move the
    // header of the bitmap to 8 + 25 * 4 = 108 and the pixels to 148. The meaning of `operation`
    // depends on the type: it is the colour to leave out, or the settings for blending.
    const auto copy = [&](EMR type, int64_t operation, int left, int side) {
        return Record(type, {0, 0, 99, 99, 0, 0, 100, 100, operation, left, 0,    0,   0,
                             0, 0, 0,  0,  0, 0, 108, 40,  148,       320,  side, side},
                      info + Corner24(false));
    };
    // On a white page, white pixels that are left out would look like white pixels that are drawn.
    // Gray beneath tells them apart: 5 where the bitmap lets it through, 10 where white covers it.
    // The blend's 0xFF0000 holds a constant alpha of 255, which is opaque.
    const std::string gray_page = Select(e_no_pen) + Select(e_gray_brush) + whole_page;
    ExpectDrawn({
        {"white",              gray_page + copy(EMR::TRANSPARENTBLT, 0xFFFFFF, 0, 10), {{25, 25, 0}, {75, 25, 5}, {25, 75, 5}}},
        {"a part of a bitmap",
         gray_page + copy(EMR::ALPHABLEND,                           0xFF0000, 5, 5),
         {{25, 25, 10}, {75, 25, 10}, {25, 75, 10}}                                                                           },
    });
}

// With cells of 61 points, x = 75 is 14 points into the second one and black again, which shows
// that the pattern repeats. The last case has a bitmap of nothing but zeros, whose colour has to
// come from the text colour instead of the table; the black in the table would give 0 instead of
// 5.
TEST(EMF2PDF, FillsWithPatterns) {
    // A row of 64 pixels at 1 bit is 8 bytes, which is two steps of the loop: one black, one
    // white. 128 steps make the 512 bytes that the brush record states.
    std::string large;  // 64 pixels square: black, but for the right half
    for (int i = 0; i < 64 * 2; ++i)
        large += i % 2 == 0 ? Bytes({0, 0, 0, 0}) : Bytes({0xFF, 0xFF, 0xFF, 0xFF});
    const std::string info = Info(64, 64, 1, 0, black_and_white);
    const std::string brush = Record(EMR::CREATEDIBPATTERNBRUSHPT,
                                     {1, 0, 32, int64_t(info.size()), 32 + int64_t(info.size()), 512}, info + large);
    // clang-format off
    ExpectDrawn({
        {"a large bitmap, a cell of 61 points", Select(e_no_pen) + brush + Select(1) + whole_page,
         {{15, 50, 0}, {45, 50, 10}, {75, 50, 0}}},
        {"a hatch in its colour: an eighth of it is gray",
         Select(e_no_pen) + Record(EMR::CREATEBRUSHINDIRECT, {1, 2, 0x808080, 0}) + Select(1) +
             Record(EMR::SETBKMODE, {2}) + Record(EMR::SETBKCOLOR, {0}) + whole_page,
         {{50, 2, 0}}},
        {"a bitmap without colours, in that of texts", Select(e_no_pen) + Record(EMR::SETTEXTCOLOR, {0x808080}) +
             Record(EMR::CREATEMONOBRUSH, {1, 0, 32, 48, 80, 32}, Info(8, 8, 1, 0, black_and_white) + std::string(32, '\0')) +
             Select(1) + whole_page,
         {{50, 50, 5}}},
    });
    // clang-format on
}

// Many of these sequences combine the page with a colour by XOR, apply a mask by AND and repeat
// the XOR. Where the mask is black, 0 XOR the colour leaves the colour; where it is white, the two
// XORs cancel out and the page returns. A step that was drawn by itself, without regard to the
// others, would leave wrong colours behind.
TEST(EMF2PDF, DrawsSequencesOfRasterOperationsOnce) {
    const std::string bw = Info(10, 10, 1, 0, black_and_white), gray = Info(10, 10, 24);
    const std::string picture(320, '\x80');
    const std::string dither = Info(8, 8, 1, 0, black_and_white);  // a checkerboard lets half of the colour through
    // Rows of 0x55 and 0xAA alternate, so every pixel differs from its neighbours and half of them
    // are white. Seen from afar this is a transparency of one half, and gray over a white page
    // comes out between 5 and 10.
    std::string checks;
    for (int row = 0; row < 8; ++row)
        checks += row % 2 ? Bytes({0x55, 0, 0, 0}) : Bytes({0xAA, 0, 0, 0});
    const std::string half_brush =
        Record(EMR::CREATEDIBPATTERNBRUSHPT, {1, 0, 32, int64_t(dither.size()), 32 + int64_t(dither.size()), 32},
               dither + checks) +
        Select(1);
    // The first and the last step of a sequence have to use the same picture, or the two XORs
    // wouldn't cancel out.
    const std::string invert = Stretch(e_src_invert, gray, picture);
    // Colour 0 is white and colour 1 is gray. An 8-bit bitmap has a table of 256 entries of 4
    // bytes, so it is filled up with zeros to 1024; otherwise the pixels would begin too early.
    // The mask that uses it consists of colour 1 alone.
    std::string grays = Words({0xFFFFFF, 0x808080});
    grays.resize(1024);
    // clang-format off
    ExpectDrawn({
        {"a brush through a mask",
         Select(e_gray_brush) + Blit(e_pat_invert) + Stretch(e_src_and, bw, Corner1()) + Blit(e_pat_invert),
         {{25, 25, 5}, {75, 25, 10}, {25, 75, 10}}},
        {"a brush where a bitmap is black",
         fill_black + Box(50, 0, 100, 100) + Select(e_gray_brush) + Stretch(e_psdpxax, bw, Corner1()),
         {{25, 25, 5}, {75, 25, 0}, {25, 75, 10}}},
        {"a brush where a bitmap is white",
         fill_black + Box(50, 0, 100, 50) + Select(e_gray_brush) + Stretch(e_dspdxax, bw, Corner1(true)),
         {{25, 25, 5}, {75, 25, 0}, {25, 75, 10}}},
        {"a picture through a mask in shades of gray",
         fill_black + Box(50, 0, 100, 100) + Stretch(e_src_paint, Info(10, 10, 8, 0, grays), std::string(120, '\1')) +
             Stretch(e_src_and, gray, std::string(320, '\xFF')),
         {{25, 50, 10}, {75, 50, 5}}},
        {"a half-transparent brush", fill_black + Blit(e_pat_invert) + half_brush + Box(0, 0, 50, 100) + Blit(e_pat_invert),
         {{25, 50, 5}, {75, 50, 10}}},
        {"nothing in between", Select(e_black_brush) + Blit(e_pat_invert) + Blit(e_pat_invert), {{50, 50, 10}}},
        {"what has nothing to do with it",
         fill_black + Blit(e_pat_invert) + Box(0, 0, 50, 100) + Select(e_no_brush) + Blit(e_pat_invert),
         {{25, 50, 0}, {75, 50, 10}}},
        {"a mask and its picture", Stretch(e_src_paint, bw, Corner1(true)) + Stretch(e_src_and, gray, picture),
         {{25, 25, 5}, {75, 25, 10}, {25, 75, 10}}},
        {"a picture through a mask", invert + Stretch(e_src_and, bw, Corner1()) + invert,
         {{25, 25, 5}, {75, 25, 10}, {25, 75, 10}}},
        {"a picture through a path",
         fill_black + invert + Record(EMR::BEGINPATH) + Box(0, 0, 50, 50) + Record(EMR::ENDPATH) + Record(EMR::FILLPATH) +
             invert + Box(90, 90, 100, 100),
         {{25, 25, 5}, {75, 25, 10}, {25, 75, 10}, {95, 95, 0}}},
        {"a picture through a figure", fill_black + invert + Box(0, 0, 50, 50) + invert, {{25, 25, 5}, {75, 25, 10}}},
        {"a half-transparent picture", fill_black + invert + half_brush + Blit(e_dpa) + invert, {{50, 50, 7}}},
    });
    // clang-format on
}

// ---- Texts

/// A font called Arial, 10 pixels high, as object 1.
std::string Font(int escapement = 0, int width = 0, int char_set = 0) {
    // The negative height is that of the letters without the space above them. Angles are in
    // tenths of a degree, so 900 points upward, and the same angle is given for the line and its
    // letters. The character set is the highest byte of its word, after three flags for the style.
    std::string font = Words({-10, width, escapement, escapement, 400, char_set << 24, 0});
    for (const char c : std::string_view("Arial"))
        font += {c, '\0'};
    // The name begins after 28 bytes and has 2 bytes per letter. Filling up with zeros also ends
    // the name. As the font takes place 1 in the table of objects, it can't be used along with a
    // pen or brush of that number.
    font.resize(320);
    return Record(EMR::EXTCREATEFONTINDIRECTW, {1}, font) + Select(1);
}

/// `clip` has a left, a top, a right and a bottom side, or none.
std::string Text(int x, int y, std::string_view text, const std::vector<int64_t>& spacing = {},
                 const std::vector<int64_t>& clip = {}) {
    // The characters are padded to whole words because the steps between them follow as words:
    // "Hello" takes 8 bytes, and its steps would begin at 76 + 8 = 84. `length` stays the true
    // number, so the padding isn't drawn.
    const int64_t length = text.size(), padded = (length + 3) / 4 * 4;
    std::string data(text);
    data.resize(padded);
    const std::vector<int64_t> box = clip.empty() ? std::vector<int64_t>{0, 0, -1, -1} : clip;
    for (const int64_t step : spacing)
        data += Words({step});
    // The characters begin at 8 + 17 * 4 = 76. Option 4 turns the clip on and is left at 0 without
    // a box. An offset of 0 says that there are no steps, so the widths of the font apply;
    // otherwise `spacing` needs one step for each byte of the text.
    return Record(EMR::EXTTEXTOUTA,
                  {0, 0, 99, 99, 1, 0, 0, x, y, length, 76, clip.empty() ? 0 : 4, box[0], box[1], box[2], box[3],
                   spacing.empty() ? 0 : 76 + padded},
                  data);
}

std::string WordsOf(const std::string& metafile) {
    const TempFolder folder;
    PDFDoc doc;
    AddPage(doc, metafile);
    return CheckedWords(SaveIn(folder, doc));
}

// Writes each unit with its low byte first. The count in the record is in units, not bytes, and a
// character beyond 16 bits would count as two.
std::string WideText(std::u16string_view text) {
    std::string data;
    for (const char16_t unit : text)
        data += {char(unit), char(unit >> 8)};
    return Record(EMR::EXTTEXTOUTW, {0, 0, 99, 99, 1, 0, 0, 5, 10, int64_t(text.size()), 76, 0, 0, 0, -1, -1, 0}, data);
}

// The same bytes mean different letters by the character set of the font: 204 is Cyrillic, and 128
// is Japanese, where 0x93 0xFA is a single character and 0x61 still a plain "a". Characters that
// Arial lacks have to come out as text all the same. In "office", two letters have steps of 0, as
// if "ffi" were one sign, and none of them may get lost.
TEST(EMF2PDF, WritesTextOfAllLanguages) {
    // clang-format off
    const std::pair<std::string, const char*> cases[] = {
        {Font() + Text(5, 10, "10 \x80 \x96 20 \xB5"), "10 € – 20 µ"},
        {Font(0, 0, 204) + Text(5, 10, "\xCC\xE8\xF0"), "Мир"},
        {Font(0, 0, 128) + Text(5, 10, "\x93\xFA\x61"), "日a"},
        {Font() + WideText(u"Arial has no 日本"), "Arial has no 日本"},
        {Font() + Text(5, 10, "office", {6, 9, 0, 0, 5, 6}), "office"},
        {Font() + WideText(u"\u05E9\u05DC\u05D5\u05DD"), "\u202B\u05E9\u05DC\u05D5\u05DD\u202C"},
    };
    // clang-format on
    for (const auto& [records, words] : cases)
        EXPECT_EQ(WordsOf(MakeMetafile(records)), words);
}

// Compares pictures, because the extracted words wouldn't show which shapes were drawn. The second
// text names the shapes outright: the first letter in its initial form, the next two as one
// ligature, and the last by itself, since the letter before it doesn't join to what follows.
TEST(EMF2PDF, JoinsArabicLetters) {
    const auto draw = [](std::u16string_view text) {
        const TempFolder folder;
        PDFDoc doc;
        AddPage(doc, MakeMetafile(Font() + WideText(text)));
        // Has to come before PeerPixels, which reads the file that this writes into the folder.
        SaveIn(folder, doc);
        return PeerPixels(folder / "saved.pdf");
    };
    EXPECT_EQ(draw(u"\u0628\u0644\u0627\u0628"), draw(u"\uFE91\uFEFC\uFE8F"));
}

TEST(EMF2PDF, WritesText) {
    EXPECT_EQ(WordsOf(MakeMetafile(Font() + Text(5, 10, "Hello") + Text(5, 40, "noon", {6, 6, 6, 6}))), "Hello noon");
    // Ten spaces of 5 units make a bar 50 long.
    const std::vector<int64_t> steps(10, 5);
    // Spaces leave no ink, but an opaque black background fills their box. The shades then test
    // where the text lies, how long it is and how it is turned, without depending on the shapes of
    // letters. In the last case no steps are given: spaces of usual width would end near x = 38,
    // so black at 60 shows the wider letters.
    const std::string boxed = Record(EMR::SETBKMODE, {2}) + Record(EMR::SETBKCOLOR, {0});
    // clang-format off
    ExpectDrawn({
        {"below its point, or above with the other alignment",
         boxed + Font() + Text(10, 10, "          ", steps) + Record(EMR::SETTEXTALIGN, {24}) + Text(10, 60, "          ", steps),
         {{30, 8, 10}, {30, 12, 0}, {30, 48, 10}, {30, 55, 0}, {30, 65, 10}}},
        {"upward, also where y points up",
         boxed + Font(900) + Text(20, 90, "          ", steps) + MapMode(2) +
             Record(EMR::SETWORLDTRANSFORM, {0x41200000, 0, 0, 0x41200000, 0, 0}) + Font(-900) +
             Text(60, -90, "          ", steps),
         {{26, 70, 0}, {26, 95, 10}, {66, 70, 0}, {66, 95, 10}}},
        {"within its box", boxed + Font() + Text(10, 10, "          ", steps, {0, 0, 40, 100}),
         {{20, 12, 0}, {50, 12, 10}}},
        {"not cut where it hardly sticks out of its box",
         Record(EMR::SETWORLDTRANSFORM, {0x41200000, 0, 0, 0x41200000, 0, 0}) + boxed + Font() +
             Text(0, -5, "  ", {5, 5}, {0, -10, 10, 6}),  // it ends 6.2 units below the top
         {{50, 60, 0}, {50, 63, 10}}},
        {"whatever the mix mode of lines", Record(EMR::SETROP2, {11}) + boxed + Font() + Text(10, 10, "          ", steps),
         {{30, 12, 0}}},
        {"in letters twice as wide as usual", boxed + Font(0, 9) + Text(10, 10, "          "),
         {{20, 12, 0}, {60, 12, 0}, {75, 12, 10}}},
    });
    // clang-format on
}

// Saves between the pages, so the font is already written once when later texts bring letters that
// "First" doesn't have. Adding them must neither spoil the words nor change the picture that was
// taken before.
TEST(EMF2PDF, SharesFontsWithWhatTheDocumentHas) {
    const TempFolder folder;
    PDFDoc doc;
    AddPage(doc, MakeMetafile(Font() + Text(5, 10, "First")));
    SaveIn(folder, doc);
    const std::string before = PeerPixels(folder / "saved.pdf");
    AddPage(doc, MakeMetafile(Font() + Text(5, 10, "Second")));
    AddPage(doc, MakeMetafile(Font() + Text(5, 10, "Third")));
    EXPECT_EQ(CheckedWords(SaveIn(folder, doc)), "First Second Third");
    EXPECT_EQ(PeerPixels(folder / "saved.pdf"), before);
}

// ---- Damage

TEST(EMF2PDF, RefusesWhatIsNoMetafileAndLeavesThePage) {
    // The signature is at byte 40 of the header, after type, size, bounds and frame, and the
    // version follows at 44. One changed byte in each is enough, and each has a message of its
    // own.
    std::string wrong_signature = MakeMetafile(""), wrong_version = wrong_signature;
    wrong_signature[40] = 'x';
    wrong_version[44] = 'x';
    const std::pair<std::string, const char*> cases[] = {
        {"",                        "Unable to load EMF file"},
        {Record(EMR::SAVEDC),       "Unable to load EMF file"},
        {MakeMetafile("").substr(0, 60),                       "Unable to load EMF file"},
        {wrong_signature,                         "EMR_HEADER Signature field is not"                                   },
        {wrong_version,                         "EMR_HEADER Version field is not"  },
    };
    for (const auto& [file, message] : cases) {
        PDFDoc doc;
        const Page page = doc.PageCreate({0, 0, 100, 100});
        // The page is compared as syntax before and after, so a refusal that came after resources
        // or content had been added would show even though nothing is visible.
        const std::string before = Syntax(page.GetSDFObj());
        EMF_ConversionSettings settings;
        EXPECT_FAILS(EMF2PDF::Run(page, AsBytes(file), settings), message);
        EXPECT_EQ(Syntax(page.GetSDFObj()), before) << message;
    }
}

TEST(EMF2PDF, GoesOnBehindADamagedRecord) {
    // The counts are chosen to exceed the record or to overflow: 0x40000000 counts of 4 bytes each
    // come to 0 in 32 bits, which a check after the multiplication would let pass. 0x7FC00000 is a
    // float that isn't a number. The compressed bitmap claims 900 million pixels but has 2 bytes
    // of data, so memory must not be taken on its word alone.
    const std::string bad_records[] = {
        Record(EMR::SETMAPMODE, {9}),
        Record(EMR::POLYGON, {0, 0, 99, 99, 0x7FFFFFFF, 1, 1}),
        Record(EMR::POLYPOLYGON16, {0, 0, 99, 99, 0x40000000, 5}),
        Record(EMR::EXTTEXTOUTW, {0, 0, 99, 99, 1, 0, 0, 5, 5, 1000, 76, 0, 0, 0, -1, -1, 0}),
        Record(EMR::CREATEPEN, {4711, 0, 1, 0, 0}),
        Record(EMR::MODIFYWORLDTRANSFORM, {0, 0, 0, 0, 0, 0, 7}),
        Record(EMR::SETWORLDTRANSFORM, {0x7FC00000, 0, 0, 0, 0, 0}),
        Stretch(e_src_copy, Info(0x7FFFFFFF, 0x7FFFFFFF, 24), "abc"),
        Stretch(e_src_copy, Info(30'000, 30'000, 8, 1, black_and_white), Bytes({0, 1})),
        Record(EMR::FRAMERGN, {0, 0, 99, 99}),
        Record(EMR::GRADIENTFILL),
    };
    for (const std::string& bad : bad_records) {
        const TempFolder folder;
        PDFDoc doc;
        // The damaged record comes first and a black page after it. Black in the middle proves
        // that the damage cost one record and not the rest, and that it left no state behind that
        // hides or moves later drawings.
        AddPage(doc, MakeMetafile(bad + fill_black + whole_page));
        // The first byte of a record is the low byte of its type, which is enough here because the
        // types in the list are all below 128.
        const std::string what = "type " + std::to_string(bad[0]);
        EXPECT_NE(NotesOf(doc), "") << what;
        // With one byte per pixel and 100 pixels per row, 5050 is row 50, column 50.
        EXPECT_EQ(PeerPixels(SaveIn(folder, doc))[5050], '\0') << what;
    }
}

// A note is due when the picture exists just as EMF+, which isn't drawn. Saving and restoring a
// state draws nothing, so those records don't count as a plain version of the picture; a filled
// box does.
TEST(EMF2PDF, TellsOfPicturesThatItCannotRead) {
    const std::string plus = Record(EMR::COMMENT, {4}, "EMF+"), other = Record(EMR::COMMENT, {4}, "GDIC");
    const struct {
        const char* what;
        std::string records;
        bool is_told;
    } cases[] = {
        {"nothing but EMF+",          save + plus + restore,          true },
        {"the same in plain records", plus + fill_black + whole_page, false},
        {"another comment",           other,                          false},
    };
    for (const auto& [what, records, is_told] : cases) {
        PDFDoc doc;
        AddPage(doc, MakeMetafile(records));
        EXPECT_EQ(NotesOf(doc) != "", is_told) << what;
    }
}

TEST(EMF2PDF, TextsThatShareTheirCharactersEnd) {
    // The first text follows 8 bytes of type and size and 8 fields, 8 + 32 = 40, and each text is
    // described by 10 words, which is 40 bytes too.
    constexpr int e_count = 1000, e_first_text = 40, e_text_size = 40;
    const std::string shared(10'000, 'a');
    std::string texts;
    // Every text points to the same characters, which begin at 40 + 1000 * 40 = 40'040. A file of
    // about 50 KB so asks for 1000 * 10'000 = 10 million characters, although each offset and each
    // length is valid by itself.
    for (int i = 0; i < e_count; ++i)
        texts += Words({0, 0, int64_t(shared.size()), e_first_text + e_count * e_text_size, 0, 0, 0, 0, 0, 0});
    const std::string file = MakeMetafile(Record(EMR::POLYTEXTOUTA, {0, 0, 0, 0, 2, 0, 0, e_count}, texts + shared));
    const TempFolder folder;
    PDFDoc doc;
    AddPage(doc, file);
    EXPECT_NE(NotesOf(doc), "");
    // A limit has to hold for the sum of the texts, not for each one. The size of the result shows
    // that the drawing really ended early, beyond the note that says so.
    EXPECT_LT(ReadFile(SaveIn(folder, doc)).size(), file.size());
}

}  // namespace
}  // namespace vnx::PDF::EMF
