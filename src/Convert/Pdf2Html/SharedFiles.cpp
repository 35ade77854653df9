#include "Convert/Pdf2Html/SharedFiles.h"

#include <algorithm>
#include <filesystem>

#include "Common/Ascii.h"
#include "Common/ByteSpan.h"
#include "Common/XMLEscape.h"
#include "Markup/XmlWriter.h"
#include "SDF/Damage.h"

namespace vnx::pdf2html {

UString GetStem(const UString& path) {
    return UString(std::filesystem::path(path.ConvertToWString()).stem().u16string());
}

void LinkStyleSheet(std::string_view address, XmlWriter& out) {
    out.AddAttribute("href", address).AddAttribute("rel", "stylesheet").AddAttribute("type", "text/css");
    out.WriteEmptyElement("link");
    out.WriteRaw("\n");
}

void WriteFontFiles(const ResourceTracker& resources, const WriteFileFunction& write_file) {
    const std::string folder = "fonts/";
    const auto fonts = resources.GetFonts();
    if (fonts.empty())
        return;
    XmlWriter faces;
    resources.WriteFontFaces(faces, "../" + folder);
    write_file(font_faces_file, Common::AsBytes(faces.GetText()));
    for (const pdf2xps::XPSFont* font : fonts)
        write_file(folder + ResourceTracker::GetFontFileName(*font), resources.MakeFontFile(*font));
}

bool IsBlank(const UString& text) {
    return std::ranges::all_of(text.View(), [](char16_t unit) { return unit <= ' '; });
}

UString GetDocumentTitle(const PDF::PDFDoc& doc, const UString& out_path) {
    UString title;
    SDF::SurviveDamage([&] { title = doc.GetDocInfo().GetTitle(); });
    if (Ascii::EqualsIgnoringCase(Common::UStringToUtf8(title), "unknown"))
        title = {};
    for (const UString& path : {doc.GetFileName(), out_path})
        if (IsBlank(title))
            title = GetStem(path);
    return title;
}

}  // namespace vnx::pdf2html
