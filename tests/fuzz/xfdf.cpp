// Reads any bytes as XFDF, or as FDF, brings what that gave into a form, and writes it. XFDF also counts as commands.

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "FDF/FDFDoc.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

namespace {

void FillForm(const FDF::FDFDoc& data) {
    PDF::PDFDoc form;
    form.PagePushBack(form.PageCreate());
    for (const auto type : {PDF::Field::e_text, PDF::Field::e_check, PDF::Field::e_choice})
        form.FieldCreate(type == PDF::Field::e_text ? u"a" : type == PDF::Field::e_check ? u"b" : u"c.d", type, u"1");
    form.FDFMerge(data);
    form.FDFExtract(PDF::PDFDoc::e_both);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Corvix::Initialize();
    Common::Limits::max_stream_bytes = 32 << 20;
    Common::Limits::max_image_pixels = 16 << 20;
    try {
        if (size == 0 || data[0] != '<') {  // as XFDF it would name a file
            const FDF::FDFDoc doc(std::span(data, size));
            FillForm(doc);
            doc.SaveAsXFDF();
            return 0;
        }
        const UString text(reinterpret_cast<const char*>(data), static_cast<int>(size), UString::e_bytes_sized);
        const auto doc = FDF::FDFDoc::CreateFromXFDF(text);
        FillForm(*doc);
        doc->MergeAnnots(text, size % 2 ? UString(u"a") : UString());
        FDF::FDFDoc::CreateFromXFDF(UString::FromUtf8(doc->SaveAsXFDF()));
    } catch (const Common::Exception&) {
    }
    return 0;
}
