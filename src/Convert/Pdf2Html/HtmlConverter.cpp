#include "Convert/Pdf2Html/HtmlConverter.h"

#include <algorithm>
#include <cmath>

#include "Common/ByteSpan.h"
#include "Common/NumberText.h"
#include "Common/Numeric.h"
#include "Convert/Pdf2Html/LinkLayer.h"
#include "Convert/Pdf2Html/PageBackgrounds.h"
#include "Convert/Pdf2Html/SharedFiles.h"
#include "Convert/Pdf2Html/ShownAnnots.h"
#include "Convert/Pdf2Html/TextLayer.h"
#include "PDF/Annots/AnnotFlattener.h"
#include "PDF/Content/ContentWalker.h"
#include "PDF/ElementReader.h"
#include "PDF/Pages/PageImporter.h"
#include "PDF/Text/LinkifyPDF.h"
#include "PDF/Text/TextOptimizingReader.h"
#include "SDF/DamageRelay.h"

namespace vnx::pdf2html {
namespace {

/// Hands the elements of a page to one function, and what fails to another.
template <class Work, class Report>
class ElementVisitor final : public PDF::ContentVisitor {
public:
    ElementVisitor(Work work, Report report) : m_work(std::move(work)), m_report(std::move(report)) {}
    void Visit(PDF::ContentWalker&, PDF::Element& element) override { m_work(element); }
    void OnDamage(PDF::ContentWalker&, const Common::Exception& failure, const PDF::Element*) override {
        m_report(failure);
    }

private:
    Work m_work;
    Report m_report;
};

template <class Work, class Report>
void VisitElements(PDF::IElementReader& reader, Work work, Report report) {
    ElementVisitor visitor(std::move(work), std::move(report));
    PDF::ContentWalker(reader, visitor).Walk();
    reader.End();
}

std::string ToPixels(double length) { return Common::FormatGeneral(length) + "px"; }

}  // namespace

HtmlConverter::HtmlConverter(const PDF::PDFDoc& doc, const PDF::HTMLOutputOptions& options)
    : m_doc(doc),
      m_options(options),
      m_copy(PDF::CopyForConversion(doc)),
      mp_layers(PDF::OCG::MakeInitialContext(m_copy.GetSDFDoc())) {
    m_resources.images = options.images;
}

HtmlConverter::~HtmlConverter() = default;

void HtmlConverter::Convert() {
    SDF::DamageRelay notes(m_copy.GetSDFDoc(), m_doc.GetSDFDoc());
    PDF::Annots::SeparateAnnotLists(m_copy.GetSDFDoc());
    for (auto page = m_copy.PageBegin(); page != m_copy.PageEnd(); ++page) {
        FlattenShownAnnots(*page, mp_layers.get(), AnnotUse::e_as_shown);
        notes.PassOn(page->GetIndex());
    }
    if (m_options.external_links)
        PDF::LinkifyPDF(m_copy).CreateLinkAnnots();
    for (auto page = m_copy.PageBegin(); page != m_copy.PageEnd(); ++page) {
        SDF::SurviveDamage([&] { MeasureText(*page); });
        notes.PassOn(page->GetIndex());
    }
    mp_backgrounds = std::make_unique<PageBackgrounds>(m_copy, m_options);

    BeginDocument();
    for (int page_num = 1; page_num <= m_copy.GetPageCount(); ++page_num)
        WritePage(page_num);
    WriteSharedFiles();
    EndDocument();
}

void HtmlConverter::WriteFile(const std::string& path, const XmlWriter& content) {
    WriteFile(path, Common::AsBytes(content.GetText()));
}

void HtmlConverter::MeasureText(const PDF::Page& page) {
    PDF::ElementReader reader;
    reader.Begin(page, mp_layers.get());
    const auto measure = [&](const PDF::Element& element) {
        if (element.GetType() == PDF::Element::e_text)
            m_fonts.MeasureText(element);
    };
    // Flattening will drop what fails, so this is the time to tell.
    VisitElements(reader, measure, [&](const Common::Exception& failure) { NoteLoss(page.GetIndex(), failure); });
}

// ---- Page documents

void HtmlConverter::WritePage(int page_num) {
    const PDF::Page page = m_copy.GetPage(page_num);
    const std::optional<Picture> picture = WritePicture(page_num);
    if (picture && !picture->shows_text)  // flattening copies fonts that have no objects of their own
        SDF::SurviveDamage([&] { MeasureText(page); });
    const PageSize size = GetPageSize(page);
    const std::string width = ToPixels(size.width * m_options.scale), height = ToPixels(size.height * m_options.scale);

    XmlWriter out;
    out.WriteDeclaration();
    out.WriteRaw("<!DOCTYPE html>\n");
    StartPage(m_doc, out);
    out.WriteRaw("\n");
    WriteHead(page_num, picture, out);
    out.AddAttribute("style", "margin:0;background-color:#808080;width:" + width + ";height:" + height + ";");
    out.StartElement("body");
    out.WriteRaw("\n");
    out.AddAttribute("style", "position:absolute;top:0px;left:0px;width:" + width + ";height:" + height + ";");
    out.AddAttribute("class", "PageContainer").AddAttribute("id", "Page").StartElement("div");
    WritePageExtras(page, out);

    if (picture) {
        const double scale = m_options.scale * GetFitScale(page);
        out.AddAttribute("id", "ImageContainer" + std::to_string(page_num)).StartElement("div");
        // The attributes count in whole pixels, which would shift rules against the text between them.
        out.AddAttribute("src", picture->path).AddAttribute("style", "position:absolute;width:100%;height:100%");
        out.AddAttribute("alt", "background image");
        out.AddAttribute("height", std::round(picture->box.Height() * scale));
        out.AddAttribute("width", std::round(picture->box.Width() * scale)).WriteEmptyElement("img");
        out.EndElement();
    }
    out.AddAttribute("id", "TextContainer" + std::to_string(page_num)).StartElement("div");
    WriteText(page, picture && picture->shows_text, out);
    out.EndElement();

    LinkLayer({.external_links = m_options.external_links,
               .internal_links = m_options.internal_links,
               .scale = m_options.scale * GetFitScale(page),
               .layers = mp_layers.get(),
               .get_page_file = [this](int target) { return GetPageFileName(target); }})
        .Write(page, out);
    out.EndAll();
    WriteFile(GetPageFileName(page_num), out);
}

std::optional<HtmlConverter::Picture> HtmlConverter::WritePicture(int page_num) {
    std::optional<PageBackgrounds::Picture> picture;
    SDF::SurviveDamage([&] { picture = mp_backgrounds->Make(page_num); },
                       [&](const Common::Exception& failure) { NoteLoss(page_num, failure); });
    if (!picture)
        return std::nullopt;
    const std::string path = std::string(images_folder) + "bg" + PadNumber(page_num) + GetImageExtension();
    WriteFile(path, picture->file);
    const CommonRect box = picture->region.GetTransformedBBox(m_copy.GetPage(page_num).GetDefaultMatrix());
    return Picture{path, box, picture->shows_text};
}

void HtmlConverter::WriteHead(int page_num, const std::optional<Picture>& picture, XmlWriter& out) const {
    const PageSize size = GetPageSize(m_copy.GetPage(page_num));

    out.StartElement("head");
    out.AddAttribute("charset", "utf-8").WriteEmptyElement("meta");
    out.WriteRaw("\n");
    out.WriteElement("title", GetPageTitle(page_num));
    out.WriteRaw("\n");
    if (!m_resources.GetFonts().empty())
        LinkStyleSheet(font_faces_file, out);
    LinkStyleSheet(styles_file, out);
    out.AddAttribute("name", "viewport");
    out.AddAttribute("content", "width=" + Common::FormatGeneral(size.width * m_options.scale) +
                                    ", height=" + Common::FormatGeneral(size.height * m_options.scale));
    out.WriteElement("meta", "");
    out.WriteRaw("\n");
    out.StartElement("style");
    out.WriteRaw("\n");
    WritePageStyle(page_num, picture, out);
    out.EndElement();
    out.WriteRaw("\n");
    out.EndElement();
    out.WriteRaw("\n");
}

void HtmlConverter::WritePageStyle(int page_num, const std::optional<Picture>& picture, XmlWriter& out) const {
    const PDF::Page page = m_copy.GetPage(page_num);
    const double scale = m_options.scale * GetFitScale(page);
    if (picture) {
        const CommonRect& box = picture->box;
        const auto to_css = [&](double points) { return CssLength{points * scale, CssLength::e_px}; };
        out.AddStyle("position", "absolute").AddStyle("height", to_css(box.Height()));
        out.AddStyle("width", to_css(box.Width()));
        // A picture that ends at the page's right edge is held there, or rounding can leave a gap.
        const double page_width = GetPageSize(page).width * m_options.scale;
        const bool ends_at_edge = std::abs(std::round(page_width) - std::round(box.x2 * scale)) < 2;
        if (box.x1 > 0 && ends_at_edge)
            out.AddStyle("right", to_css(0));
        else
            out.AddStyle("left", to_css(box.x1));
        out.AddStyle("bottom", to_css(box.y1));
        out.WriteStyleRule("#ImageContainer" + std::to_string(page_num));
        out.WriteRaw("\n");
    }
    const double text_scale = scale / TextLayer::e_units;
    out.AddTransform(TransformToCSS({text_scale, 0, 0, text_scale, 0, 0})).AddTransformOrigin("left bottom");
    out.AddStyle("position", "absolute").AddStyle("white-space", "nowrap");
    out.AddStyle("width", "100%").AddStyle("height", "100%");
    out.WriteStyleRule("#TextContainer" + std::to_string(page_num));
}

void HtmlConverter::WriteText(const PDF::Page& page, bool is_transparent, XmlWriter& out) {
    TextLayer text(m_resources, m_fonts, out,
                   {.to_display = page.GetDefaultMatrix(),
                    .visible_box = page.GetCropBox().Normalized(),
                    .joins_runs = m_options.simplify_text,
                    .is_transparent = is_transparent});
    const auto write = [&](const PDF::Element& element) {
        if (element.GetType() == PDF::Element::e_text)
            text.WriteText(element);
        else if (element.GetType() == PDF::Element::e_text_end)
            text.EndTextObject();
    };
    const auto report = [&](const Common::Exception& failure) { NoteLoss(page.GetIndex(), failure); };
    const auto read = [&](auto&& reader) {
        reader.Begin(page, mp_layers.get());
        VisitElements(reader, write, report);
    };
    const auto read_page = [&] {
        if (m_options.simplify_text)
            read(PDF::TextOptimizingReader());
        else
            read(PDF::ElementReader());
    };
    SDF::SurviveDamage(read_page, report);
    text.EndLine();
}

void HtmlConverter::NoteLoss(int page_num, const Common::Exception& failure) const {
    SDF::NoteDamage(m_doc.GetSDFDoc(), {.message = failure.GetMessage(), .page = page_num});
}

// ---- What the pages share

void HtmlConverter::WriteSharedFiles() {
    XmlWriter styles;
    styles.AddStyle("background-color", "#FFFFFF").AddStyle("overflow", "hidden").WriteStyleRule(".PageContainer");
    styles.WriteRaw("\n");
    styles.AddStyle("display", "inline-block").AddStyle("position", "absolute").AddStyle("white-space", "pre");
    styles.WriteStyleRule(".s0");
    styles.AddStyle("display", "block").AddStyle("position", "absolute").AddStyle("white-space", "pre");
    styles.AddStyle("margin", "0").AddStyle("border", "0").WriteStyleRule(".s1");
    // Without a picture some browsers let clicks through to the text.
    styles.AddStyle("position", "absolute");
    styles.AddStyle("background-image",
                    "url('data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7')");
    styles.WriteStyleRule(".vnx_link");
    m_resources.WriteStyleClasses(styles);
    WriteFile(styles_file, styles);
    WriteFontFiles(m_resources, [this](const std::string& path, auto content) { WriteFile(path, content); });
}

// ---- Names and sizes

HtmlConverter::PageSize HtmlConverter::GetPageSize(const PDF::Page& page) const {
    return {page.GetPageWidth(), page.GetPageHeight()};
}

std::string HtmlConverter::GetPageBaseName(int page_num) const {
    return page_num == 1 ? "cover" : "page" + PadNumber(page_num);
}

std::string HtmlConverter::GetPageTitle(int page_num) const {
    return "Page " + std::to_string(page_num) + " of " + std::to_string(m_copy.GetPageCount());
}

std::string HtmlConverter::PadNumber(int page_num) const {
    // Three digits serve 1000 pages, since the first is the cover.
    size_t digits = 3;
    for (int thousands = m_copy.GetPageCount() > 1000 ? m_copy.GetPageCount() / 1000 : 0; thousands; thousands /= 10)
        ++digits;
    const std::string number = std::to_string(page_num);
    return std::string(digits - std::min(digits, number.size()), '0') + number;
}

}  // namespace vnx::pdf2html
