#include "PDF/Annots/IconAppearance.h"

#include <string>

#include "Common/ByteSpan.h"
#include "Common/NumberText.h"
#include "PDF/Annots/AnnotDetail.h"
#include "SDF/Obj.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Annots {
namespace {

/// By `Page::Rotate`.
constexpr std::string_view turns[] = {"", "q 0 1 -1 0 20 0 cm ", "q  -1 0 0 -1 20 20 cm ", "q 0 -1 1 0 0 20 cm "};

std::string MakeFillOperator(const Annot& annot) {
    const ColorPt color = annot.GetColorCompNum() > 0 ? annot.GetColorAsRGB() : ColorPt(1, 1, 1);
    std::string text;
    for (const double component : color.Values().first(3))
        text += Common::DoubleToAscii(component) + ' ';
    return text + "rg ";
}

}  // namespace

void WriteIconAppearance(Annot annot, const NamedIcon& icon) {
    // With the flag, whoever draws the page turns the icon upright already.
    const Page::Rotate rotation = annot.GetFlag(Annot::e_no_rotate) ? Page::e_0 : annotdetail::GetPageRotation(annot);
    std::string content(turns[rotation]);
    content.append(icon.background).append(MakeFillOperator(annot)).append(icon.body);
    if (rotation != Page::e_0)
        content += " Q ";

    const std::span<const uint8_t> bytes = Common::AsBytes(content);
    SDF::Obj* stream = annot.GetAppearance();
    if (stream && stream->IsStream())
        stream->SetStreamData(bytes.data(), bytes.size());
    else
        stream = annotdetail::GetDocOf(annot).CreateIndirectStream(bytes);
    annot.SetAppearance(Annot::AddDefaultApp(stream, {0, 0, e_icon_size, e_icon_size}));
}

}  // namespace vnx::PDF::Annots
