#include "Markup/ResourceTracker.h"

#include "Filters/FilterReader.h"
#include "Markup/XmlWriter.h"
#include "PDF/Font/Writing/HtmlOpenTypeCreator.h"

namespace vnx::pdf2html {

std::string ResourceTracker::GetFontClass(const PDF::Font& font) const {
    const pdf2xps::XPSFont* found = m_fonts.Find(font);
    return found ? GetFontClass(*found) : "";
}

std::string ResourceTracker::GetTransformClass(const Common::Matrix2D& matrix) {
    return m_transforms.Get({matrix.m_a, matrix.m_b, matrix.m_c, matrix.m_d, matrix.m_h, matrix.m_v});
}

std::vector<const pdf2xps::XPSFont*> ResourceTracker::GetFonts() const {
    std::vector<const pdf2xps::XPSFont*> fonts;
    for (const auto& font : m_fonts.GetFonts())
        if (!font->IsType3())
            fonts.push_back(font.get());
    return fonts;
}

std::vector<uint8_t> ResourceTracker::MakeFontFile(const pdf2xps::XPSFont& font) const {
    CFF::HtmlOpenTypeCreator creator;
    return Filters::ReadAll(*creator.CreateFont(PDF::Font(font.font_dict), font));
}

void ResourceTracker::WriteStyleClasses(XmlWriter& out) const {
    for (const auto* entry : m_line_heights.InOrder())
        out.AddStyle("line-height", entry->first).WriteStyleRule("." + entry->second);
    for (const auto* entry : m_font_sizes.InOrder())
        out.AddStyle("font-size", entry->first).WriteStyleRule("." + entry->second);
    for (const auto* entry : m_transforms.InOrder()) {
        const auto& [a, b, c, d, h, v] = entry->first;
        out.AddTransform(TransformToCSS({a, b, c, d, h, v})).WriteStyleRule("." + entry->second);
    }
    for (const auto* entry : m_origins.InOrder()) {
        const auto& [x, y] = entry->first;
        out.AddTransformOrigin(LengthToCSS(x, true) + " " + LengthToCSS(y, true)).WriteStyleRule("." + entry->second);
    }
    for (const pdf2xps::XPSFont* font : GetFonts()) {
        const std::string name = GetFontClass(*font);
        out.AddStyle("font-family", GetFontFamily(name))
            .AddStyle("font-style", "normal")
            .AddStyle("font-weight", "normal");
        out.WriteStyleRule("." + name);
        out.WriteRaw("\n");
    }
}

void ResourceTracker::WriteFontFaces(XmlWriter& out, std::string_view folder) const {
    for (const pdf2xps::XPSFont* font : GetFonts()) {
        const std::string url = std::string(folder) + GetFontFileName(*font);
        out.AddStyle("src", "url(" + url + ") format(\"opentype\")");
        out.AddStyle("font-family", GetFontFamily(GetFontClass(*font)));
        out.AddStyle("font-weight", "normal").AddStyle("font-style", "normal");
        out.WriteStyleRule("@font-face");
        out.WriteRaw("\n");
    }
}

}  // namespace vnx::pdf2html
