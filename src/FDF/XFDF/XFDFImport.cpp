#include "FDF/XFDF/XFDFImport.h"

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/XMLEscape.h"
#include "FDF/FDFDoc.h"
#include "FDF/FieldNodes.h"
#include "Filters/MemoryFilter.h"
#include "Filters/StdFile.h"
#include "PDF/Annot.h"
#include "PDF/Image/Image.h"
#include "Platform/FileSystem.h"
#include "SDF/Array.h"
#include "SDF/Damage.h"
#include "SDF/Str.h"

namespace vnx::FDF {
namespace xfdf {

using SDF::Obj;

XFDFSource::XFDFSource(const UString& text_or_path) {
    const std::string utf8 = Common::UStringToUtf8(text_or_path);
    const size_t start = std::min(utf8.find_first_not_of(" \t\r\n\xEF\xBB\xBF"), utf8.size());  // with byte-order mark
    m_is_text = utf8[start] == '<';
    if (m_is_text) {
        mp_input = Filters::MemoryFilter::FromCopy(Common::AsBytes(utf8).subspan(start));
    } else {
        VNX_CHECK(Platform::IsRegularFile(utf8), "Neither XFDF nor a file");
        mp_input = std::make_unique<Filters::StdFile>(text_or_path);
    }
}

void XFDFSource::Read(SDF::SDFDoc& doc, XFDFReader::Handlers handlers) {
    Filters::FilterReader reader(*mp_input);
    // Whatever the text says of its encoding, it is UTF-8 by now.
    XFDFReader(reader, m_is_text ? "UTF-8" : nullptr, doc, std::move(handlers)).ReadAll();
}

SDF::ObjPtr MakeValue(const std::vector<UString>& texts) {
    if (texts.size() == 1)
        return std::make_unique<SDF::Str>(texts[0]);
    auto array = std::make_unique<SDF::Array>();
    for (const UString& text : texts)
        array->PushBackText(text);
    return array;
}

void AppendAnnot(Obj* annots, Obj* annot) {
    if (const Obj* popup = annot->FindDict("Popup"))
        annots->PushBack(popup);
    annots->PushBack(annot);
}

void PutPicture(Obj& annot, std::span<const uint8_t> picture) {
    SDF::SurviveDamage([&] {
        SDF::SDFDoc& doc = *annot.GetDoc();
        const PDF::Image image = PDF::Image::Create(doc, picture);
        Obj* form = doc.CreateIndirectStream(Common::AsBytes("/Image Do"));
        form->PutDict("Resources")->PutDict("XObject")->Put("Image", image.GetSDFObj());
        PDF::Annot(&annot).SetAppearance(PDF::Annot::AddDefaultApp(form, PDF::Rect(0, 0, 1, 1)));
    });
}

std::unique_ptr<SDF::SDFDoc> ImportXFDF(const UString& text_or_path) {
    std::unique_ptr<SDF::SDFDoc> doc = CreateFDF();
    Obj* fdf = doc->GetRoot()->FindDict("FDF");
    FieldNodes nodes(fdf);
    XFDFReader::Handlers handlers;
    handlers.field = [&](const UString& name, const std::vector<UString>& values) {
        Obj* node = nodes.FindOrCreate(name).node;
        if (values.size() > 1 || !values[0].Empty())
            node->Put("V", MakeValue(values));
    };
    handlers.annot = [&](XFDFReader::Command, Obj* annot, std::span<const uint8_t> picture) {
        if (annot->FindName("Subtype") == "Stamp" && !picture.empty())
            PutPicture(*annot, picture);
        AppendAnnot(fdf->FindOrPutArray("Annots"), annot);
    };
    handlers.pdf_file = [&](const UString& path) { fdf->PutText("F", path); };
    XFDFSource(text_or_path).Read(*doc, std::move(handlers));
    return doc;
}

}  // namespace xfdf

std::unique_ptr<FDFDoc> FDFDoc::CreateFromXFDF(const UString& xfdf) {
    return std::make_unique<FDFDoc>(xfdf::ImportXFDF(xfdf));
}

}  // namespace vnx::FDF
