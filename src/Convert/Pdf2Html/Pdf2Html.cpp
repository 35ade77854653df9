#include "Convert/Pdf2Html/Pdf2Html.h"

#include "Common/Numeric.h"
#include "Convert/Pdf2Html/WebPageConverter.h"

namespace vnx::PDF {
namespace {

pdf2html::HtmlOptions ReadHtmlOptions(const SDF::Obj* dict) {
    pdf2html::HtmlOptions options;
    const auto read_flag = [dict](const char* key, bool& flag) {
        if (const SDF::Obj* value = dict->FindObj(key))
            flag = value->GetBool();
    };
    const auto read_number = [dict]<class Number>(const char* key, Number& number) {
        if (const SDF::Obj* value = dict->FindObj(key)) {
            if constexpr (std::integral<Number>)
                number = Common::SaturateCast<Number>(value->GetNumber());
            else
                number = value->GetNumber();
        }
    };
    if (!dict)
        return options;

    read_flag("PREFER_JPEG", options.images.prefers_jpeg);
    read_number("JPEG_QUALITY", options.images.jpeg_quality);
    read_number("DPI", options.dpi);
    read_number("MAX_IMAGE_PIXELS", options.images.max_pixels);
    read_number("SCALE", options.scale);
    read_flag("EXTERNAL_LINKS", options.external_links);
    read_flag("INTERNAL_LINKS", options.internal_links);
    read_flag("SIMPLIFY_TEXT", options.simplify_text);
    VNX_CHECK(options.images.jpeg_quality >= -1 && options.images.jpeg_quality <= 100,
              "Invalid compression quality. Range is 0..100.");
    VNX_CHECK(options.dpi >= 1, "Invalid resolution.");
    VNX_CHECK(options.scale > 0 && std::isfinite(options.scale), "Invalid scale.");
    return options;
}

}  // namespace

void Pdf2Html::ToWebPages(const PDFDoc& doc, const UString& folder, const SDF::Obj* options) {
    Common::TranslateExceptions([&] { pdf2html::WebPageConverter(doc, folder, ReadHtmlOptions(options)).Convert(); });
}

}  // namespace vnx::PDF
