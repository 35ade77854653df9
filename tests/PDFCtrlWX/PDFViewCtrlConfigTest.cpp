#include <gtest/gtest.h>
#include <unistd.h>

#include "Common/Exception.h"
#include "PDF/Action.h"
#include "PDF/Annots/Line.h"
#include "PDF/Annots/Link.h"
#include "PDF/Annots/TextMarkup.h"
#include "PDF/Destination.h"
#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/PDFViewCtrlConfig.h"

namespace vnx::PDF {
namespace {

class PDFViewCtrlConfigTest : public testing::Test {
public:
    ~PDFViewCtrlConfigTest() override { std::remove(m_path.c_str()); }

    UString GetPath() const { return UString::FromUtf8(m_path); }

    const std::string m_path = testing::TempDir() + "config" + std::to_string(getpid()) + ".pdf";
    PDFViewCtrlConfig m_config;
};

TEST_F(PDFViewCtrlConfigTest, ComesBackFromItsFile) {
    m_config.SetShowToolbar(false);
    m_config.SetThumbnailArea(150);
    m_config.SetEnabledPanels(~0u);
    m_config.GetDefaultAnnot("Square").SetColor(ColorPt(0, 0, 1));
    m_config.Save(GetPath());

    PDFViewCtrlConfig loaded;
    loaded.SetSashPosition(70);
    loaded.Load(GetPath());
    EXPECT_FALSE(loaded.GetShowToolbar());
    EXPECT_TRUE(loaded.GetShowMenuBar());
    EXPECT_EQ(loaded.GetSashPosition(), 100);
    EXPECT_EQ(loaded.GetThumbnailArea(), 150);
    EXPECT_EQ(loaded.GetEnabledPanels(), ~0u);
    EXPECT_EQ(loaded.GetDefaultAnnot("Square").GetColor(), ColorPt(0, 0, 1));
    loaded.Save(GetPath());  // over the file that it reads from
    m_config.Load(GetPath());
    EXPECT_EQ(m_config.GetDefaultAnnot("Square").GetColor(), ColorPt(0, 0, 1));
}

TEST_F(PDFViewCtrlConfigTest, ReadsOtherFilesWithCare) {
    const struct {
        const char *what, *storage;
        int sash_position;  // 0: refused
    } cases[] = {
        {"a part",        "<< /m_sash_position 12.9 >>",                       12},
        {"a new version", "<< /version 1 /m_sash_position 5 >>",               70},
        {"a wrong type",  "<< /m_sash_position 5 /m_thumbnail_area /Large >>", 0 },
        {"no settings",   "null",                                              0 },
    };
    for (const auto& c : cases) {
        const std::string file = "%PDF-1.4\n1 0 obj\n<< >>\nendobj\ntrailer\n<< /Size 2 /Storage " +
                                 std::string(c.storage) + " >>\nstartxref\n0\n%%EOF\n";
        FILE* const out = std::fopen(m_path.c_str(), "w");
        std::fputs(file.c_str(), out);
        std::fclose(out);
        PDFViewCtrlConfig config;
        config.SetSashPosition(70);
        if (c.sash_position) {
            config.Load(GetPath());
            EXPECT_EQ(config.GetSashPosition(), c.sash_position) << c.what;
            EXPECT_TRUE(config.GetDefaultAnnot("Line").IsValid()) << c.what;
        } else {
            EXPECT_THROW(config.Load(GetPath()), Common::Exception) << c.what;
            EXPECT_EQ(config.GetSashPosition(), 70) << c.what;
        }
    }
}

TEST_F(PDFViewCtrlConfigTest, HasAModelForEachKind) {
    EXPECT_EQ(m_config.GetDefaultAnnot("Text").GetColor(), ColorPt(1, 1, 0));
    EXPECT_EQ(Annots::Line(m_config.GetDefaultAnnot("Arrow").GetSDFObj()).GetEndStyle(), Annots::Line::e_OpenArrow);
    EXPECT_EQ(m_config.GetDefaultAnnot("Typewriter").GetBorderStyle().width, 0);
    EXPECT_EQ(m_config.GetDefaultAnnot("ListBox").GetType(), Annot::e_Widget);
    EXPECT_EQ(m_config.GetDefaultAnnot("Square"), m_config.GetDefaultAnnot("Square"));
    EXPECT_THROW(m_config.GetDefaultAnnot("Unknown"), Common::Exception);
    EXPECT_THROW(m_config.GetDefaultAnnot("square"), Common::Exception);
}

/// Whoever makes an annotation the model for others doesn't give away the document that it came from.
TEST_F(PDFViewCtrlConfigTest, KeepsOnlyTheLookOfAnAnnotation) {
    PDFDoc doc;
    doc.PagePushBack(doc.PageCreate());
    Page page = doc.GetPage(1);
    auto highlight = Annots::Highlight::Create(doc.GetSDFDoc(), Rect(100, 100, 200, 120));
    highlight.SetColor(ColorPt(0, 1, 0));
    highlight.SetContents(u"private");
    highlight.SetDate(Date(1999, 1, 1, 0, 0, 0));
    for (int i = 0; i < 5; ++i)
        highlight.SetQuadPoint(i, QuadPoint(Point(100, 100), Point(200, 100), Point(200, 120), Point(100, 120)));
    highlight.SetPage(page);
    page.AnnotPushBack(highlight.GetSDFObj());
    page.AnnotPushBack(Annots::CreateDefaultPopup(highlight, doc.GetSDFDoc()).GetSDFObj());
    highlight.RefreshAppearance();
    auto link =
        Annots::Link::Create(doc.GetSDFDoc(), Rect(0, 0, 10, 10), Action::CreateGoto(Destination::CreateFit(page)));

    m_config.SetDefaultAnnot("Highlight", highlight);
    m_config.SetDefaultAnnot("Link", link);
    m_config.Save(GetPath());
    const SDF::SDFDoc saved(GetPath());
    for (uint32_t i = 1; i < saved.XRefSize(); ++i)
        EXPECT_FALSE(saved.GetObj(i)->FindObj("MediaBox")) << i;

    PDFDoc other;
    const Annots::Highlight made(m_config.CreateAnnot("Highlight", other.GetSDFDoc()).GetSDFObj());
    EXPECT_EQ(made.GetColor(), ColorPt(0, 1, 0));
    EXPECT_EQ(made.GetRect(), Rect(0, 0, 100, 20));
    EXPECT_GT(made.GetDate().year, 2000);
    for (const char* key : {"QuadPoints", "Contents", "P", "Popup", "AP"})
        EXPECT_FALSE(made.GetSDFObj()->FindObj(key)) << key;
    EXPECT_FALSE(m_config.GetDefaultAnnot("Link").GetSDFObj()->FindObj("A"));

    link.SetAction(Action::CreateURI(doc.GetSDFDoc(), "https://a.org"));
    m_config.SetDefaultAnnot("Link", link);
    EXPECT_TRUE(m_config.GetDefaultAnnot("Link").GetSDFObj()->FindObj("A"));
}

}  // namespace
}  // namespace vnx::PDF
