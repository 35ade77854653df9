#include "PDF/View/ViewLayout.h"
#include "Support/Expect.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using Test::MakeDoc;

/// Pages that many points wide, and half as high.
std::unique_ptr<PDFDoc> MakePages(const std::vector<int>& widths) {
    std::vector<std::string> objects = {"/Type /Catalog /Pages 2 0 R", ""};
    std::string kids;
    for (const int width : widths) {
        objects.push_back("/Type /Page /Parent 2 0 R /MediaBox [0 0 " + std::to_string(width) + ' ' +
                          std::to_string(width / 2) + "]");
        kids += std::to_string(objects.size()) + " 0 R ";
    }
    objects[1] = "/Type /Pages /Count " + std::to_string(widths.size()) + " /Kids [" + kids + ']';
    return MakeDoc(objects);
}

struct LaidOut {
    explicit LaidOut(const std::vector<int>& widths, PageLayout::Mode mode, int align = 0, bool right_to_left = false)
        : doc(MakePages(widths)) {
        layout.column_spacing = layout.row_spacing = layout.horizontal_padding = layout.vertical_padding = 0;
        layout.pages.SetHorizontalAlign(align);
        layout.pages.SetRightToLeft(right_to_left);
        layout.pages.SetDoc(doc.get());
        if (PageLayout::IsContinuous(mode))
            layout.pages.SetPagePresentationMode(mode);
        else
            layout.pages.SetCurrentPage(mode, 2);
    }

    /// The left edge and the top of each page.
    std::vector<std::pair<double, double>> GetCorners() const {
        std::vector<std::pair<double, double>> corners;
        for (const PagePlacement& page : layout.pages.GetPages())
            corners.emplace_back(page.x, page.y);
        return corners;
    }

    std::unique_ptr<PDFDoc> doc;
    ViewLayout layout;
};

TEST(ViewLayout, PlacesPages) {
    using Corners = std::vector<std::pair<double, double>>;
    const struct {
        const char* what;
        PageLayout::Mode mode;
        int align;
        bool right_to_left;
        Corners expected;
        double width, height;
    } cases[] = {
        {"one below the other",       PDFView::e_single_continuous,       0,  false, {{100, 0}, {0, 100}, {150, 300}}, 400, 350},
        {"on the left",               PDFView::e_single_continuous,       -1, false, {{0, 0}, {0, 100}, {0, 300}},     400, 350},
        {"on the right",              PDFView::e_single_continuous,       1,  false, {{200, 0}, {0, 100}, {300, 300}}, 400, 350},
        {"at the spine",              PDFView::e_facing_continuous,       0,  false, {{0, 0}, {200, 0}, {100, 200}},   600, 250},
        {"pairs on the left",         PDFView::e_facing_continuous,       -1, false, {{0, 0}, {200, 0}, {0, 200}},     600, 250},
        {"pairs on the right",        PDFView::e_facing_continuous,       1,  false, {{0, 0}, {200, 0}, {500, 200}},   600, 250},
        {"read from the right",       PDFView::e_facing_continuous,       0,  true,  {{400, 0}, {0, 0}, {400, 200}},   600, 250},
        {"a cover",                   PDFView::e_facing_continuous_cover, 0,  false, {{400, 0}, {0, 100}, {400, 100}}, 600, 300},
        {"a cover on the right",
         PDFView::e_facing_continuous_cover,
         1,                                                                   false,
         {{400, 0}, {100, 100}, {500, 100}},
         600,                                                                                                               300},
        {"a cover, from the right",
         PDFView::e_facing_continuous_cover,
         0,                                                                   true,
         {{0, 0}, {200, 100}, {100, 100}},
         600,                                                                                                               300},
        {"only the current page",     PDFView::e_single_page,             0,  false, {{0, 0}},                         400, 200},
        {"only its pair",             PDFView::e_facing,                  0,  false, {{0, 0}, {200, 0}},               600, 200},
        {"the pair behind the cover", PDFView::e_facing_cover,            0,  false, {{0, 0}, {400, 0}},               500, 200},
    };
    for (const auto& c : cases) {
        const LaidOut pages({200, 400, 100}, c.mode, c.align, c.right_to_left);
        EXPECT_EQ(pages.GetCorners(), c.expected) << c.what;
        EXPECT_EQ(pages.layout.GetCanvasWidth(), c.width) << c.what;
        EXPECT_EQ(pages.layout.GetCanvasHeight(), c.height) << c.what;
    }
}

TEST(ViewLayout, FindsWhatARegionShows) {
    LaidOut pages({200, 400, 100, 100, 100}, PDFView::e_facing_continuous, -1);
    ViewLayout& layout = pages.layout;
    layout.row_spacing = layout.vertical_padding = layout.column_spacing = layout.horizontal_padding = 10;
    layout.zoom = 2;  // so 5 on the canvas
    const auto find = [&](const CommonRect& region) {
        std::vector<int> numbers;
        for (const PagePlacement& page : layout.GetPagesInRect(region))
            numbers.push_back(page.page_num);
        return numbers;
    };
    EXPECT_EQ(find({0, 0, 1000, 1000}), (std::vector{1, 2, 3, 4, 5}));
    EXPECT_EQ(find({0, 0, 1000, 5}), std::vector<int>());
    EXPECT_EQ(find({0, 0, 1000, 5.1}), (std::vector{1, 2}));
    EXPECT_EQ(find({0, 205, 1000, 210}), std::vector<int>());
    EXPECT_EQ(find({110, 209, 190, 211}), std::vector{4}) << "beside the column that it stands in";
    EXPECT_EQ(find({0, 270, 1000, 5000}), std::vector{5});
    EXPECT_EQ(find({0, 5000, 1000, 6000}), std::vector<int>());

    EXPECT_EQ(layout.GetPageAt({5, 5}), 1);
    EXPECT_EQ(layout.GetPageAt({4.9, 5}), -1);
    EXPECT_EQ(layout.GetPageAt({20, 207}), -1) << "between two rows";
    EXPECT_EQ(layout.GetPageAt({20, 1e9}), -1);
    EXPECT_EQ(layout.GetPageAt({20, -1e9}), -1);
}

TEST(ViewLayout, TurnsPages) {
    const LaidOut unturned({200, 400}, PDFView::e_single_continuous);
    for (const int rotation : {1, 2, 3}) {
        LaidOut turned({200, 400}, PDFView::e_single_continuous);
        turned.layout.pages.SetRotation(rotation);
        LaidOut fresh({200, 400}, PDFView::e_single_continuous);
        fresh.layout.pages.SetRotation(rotation);
        fresh.layout.pages.SetPagePresentationMode(PDFView::e_single_continuous);  // reads the pages again
        EXPECT_EQ(turned.GetCorners(), fresh.GetCorners());
        const Common::Matrix2D matrix = turned.layout.GetPagePlacement(2).GetMatrix();
        EXPECT_EQ(matrix, fresh.layout.GetPagePlacement(2).GetMatrix());
        // the corner that is now the upper left one
        const Point corner[] = {
            {0,   200},
            {0,   0  },
            {400, 0  },
            {400, 200}
        };
        const PagePlacement page = turned.layout.GetPagePlacement(2);
        EXPECT_EQ(matrix.Mult(corner[rotation]), (Point{page.x, page.y}));
    }
}

TEST(ViewLayout, KnowsPagesThatAreNotOnView) {
    const LaidOut pages({200, 400, 100}, PDFView::e_single_page);
    EXPECT_EQ(pages.layout.GetPagePlacement(3).width, 100);
    EXPECT_FALSE(pages.layout.GetPagePlacement(4).IsValid());
    EXPECT_FALSE(pages.layout.GetPagePlacement(0).IsValid());
}

TEST(ViewLayout, TakesArrivedPagesIn) {
    const auto doc = MakeDoc({"/Type /Catalog /Pages 2 0 R",
                              "/Type /Pages /Count 3 /Kids [3 0 R 4 0 R 3 0 R] /MediaBox [0 0 100 100]",
                              "/Type /Page /Parent 2 0 R", "/Type /Page /Parent 2 0 R /GelvaneDummy true"});
    PageLayout layout;
    layout.SetDoc(doc.get());
    layout.SetPagePresentationMode(PDFView::e_single_continuous);
    EXPECT_TRUE(layout.IsPlaceholder(2));

    Page page = doc->GetPage(2);
    page.SetMediaBox({0, 0, 300, 50});
    EXPECT_TRUE(layout.UpdatePage(page, 2));
    EXPECT_FALSE(layout.IsPlaceholder(2));
    EXPECT_EQ(layout.GetWidth(), 300);
    EXPECT_EQ(layout.GetPages()[2].y, 150);
    EXPECT_FALSE(layout.UpdatePage(page, 2));
    EXPECT_FALSE(layout.UpdatePage(page, 9));
}

TEST(ViewLayout, SurvivesPagesWithoutSizeAndDocumentsWithoutPages) {
    const auto doc = MakeDoc({"/Type /Catalog /Pages 2 0 R", "/Type /Pages /Count 8000000 /Kids [3 0 R]",
                              "/Type /Page /Parent 2 0 R /MediaBox [5 5 5.5 100]"});
    PageLayout layout;
    layout.SetDoc(doc.get());
    layout.SetPagePresentationMode(PDFView::e_single_continuous);
    EXPECT_EQ(layout.GetRowCount(), 1) << "whatever the document claims";
    EXPECT_EQ(layout.GetWidth(), 2.5);

    PDFDoc empty;
    layout.SetDoc(&empty);
    EXPECT_FAILS(layout.SetPagePresentationMode(PDFView::e_facing_continuous), "The document has no pages");
    layout.SetCurrentPage(PDFView::e_facing, 1);
    EXPECT_EQ(layout.FindPage(1), nullptr);
}

}  // namespace
}  // namespace vnx::PDF
