#include "Convert/OutputOptions.h"

#include <cmath>
#include <initializer_list>

#include "Common/Numeric.h"
#include "SDF/Obj.h"

namespace vnx::PDF::convert_detail {
namespace {

/// Each function leaves the setting alone when the key is missing.
class Record {
public:
    explicit Record(const SDF::Obj* dict) : mp_dict(dict) {}

    const SDF::Obj* Find(const char* key) const { return mp_dict ? mp_dict->FindObj(key) : nullptr; }

    void Read(const char* key, bool& setting) const {
        if (const SDF::Obj* value = Find(key))
            setting = value->GetBool();
    }
    void ReadOpposite(const char* key, bool& setting) const {
        setting = !setting;
        Read(key, setting);
        setting = !setting;
    }
    void Read(const char* key, double& setting) const {
        if (const SDF::Obj* value = Find(key))
            setting = value->GetNumber();
    }
    template <std::integral Number>
    void Read(const char* key, Number& setting) const {
        if (const SDF::Obj* value = Find(key))
            setting = Common::SaturateCast<Number>(value->GetNumber());
    }
    void Read(const char* key, std::string& setting) const {
        if (const SDF::Obj* value = Find(key))
            setting = value->GetNameView();
    }
    /// The names in the order of the enumeration.
    template <class Enum>
    void Read(const char* key, Enum& setting, std::initializer_list<std::string_view> names) const {
        const SDF::Obj* value = Find(key);
        if (!value)
            return;
        const auto* found = std::find(names.begin(), names.end(), value->GetNameView());
        if (found != names.end())
            setting = static_cast<Enum>(found - names.begin());
    }

private:
    const SDF::Obj* mp_dict;
};

void ReadFlattenOptions(const Record& record, FlattenOptions& options) {
    record.Read("DPI", options.dpi);
    record.Read("MAX_IMAGE_PIXELS", options.max_image_pixels);
    if (const SDF::Obj* value = record.Find("FLATTEN_CONTENT"); value && value->IsBool())
        options.content = value->GetBool() ? FlattenOptions::e_fast : FlattenOptions::e_off;
    else
        record.Read("FLATTEN_CONTENT", options.content, {"OFF", "FAST", "SIMPLE"});
    record.Read("FLATTEN_THRESHOLD", options.threshold, {"VERY_STRICT", "STRICT", "DEFAULT", "KEEP_MOST", "KEEP_ALL"});
}

std::optional<Rect> ReadClip(const Record& record) {
    if (!record.Find("CLIP_X1"))
        return std::nullopt;
    VNX_CHECK(record.Find("CLIP_Y1"), "No value was specified for y1 'clip' option\n");
    VNX_CHECK(record.Find("CLIP_X2"), "No value was specified for x2 'clip' option\n");
    VNX_CHECK(record.Find("CLIP_Y2"), "No value was specified for y2 'clip' option\n");
    Rect clip;
    record.Read("CLIP_X1", clip.x1);
    record.Read("CLIP_Y1", clip.y1);
    record.Read("CLIP_X2", clip.x2);
    record.Read("CLIP_Y2", clip.y2);
    return clip;
}

}  // namespace

pdf2html::HtmlOptions ReadHtmlOptions(const SDF::Obj* options) {
    const Record record(options);
    pdf2html::HtmlOptions result;
    record.Read("PREFER_JPEG", result.images.prefers_jpeg);
    record.Read("JPEG_QUALITY", result.images.jpeg_quality);
    record.Read("DPI", result.dpi);
    record.Read("MAX_IMAGE_PIXELS", result.images.max_pixels);
    record.Read("SCALE", result.scale);
    record.Read("EXTERNAL_LINKS", result.external_links);
    record.Read("INTERNAL_LINKS", result.internal_links);
    record.Read("SIMPLIFY_TEXT", result.simplify_text);
    VNX_CHECK(result.images.jpeg_quality >= -1 && result.images.jpeg_quality <= 100,
              "Invalid compression quality. Range is 0..100.");
    VNX_CHECK(result.dpi >= 1, "Invalid resolution.");
    VNX_CHECK(result.scale > 0 && std::isfinite(result.scale), "Invalid scale.");
    return result;
}

pdf2html::EpubOptions ReadEpubOptions(const SDF::Obj* options) {
    const Record record(options);
    pdf2html::EpubOptions result;
    record.Read("EPUB_EXPANDED", result.is_expanded);
    record.Read("EPUB_REUSE_COVER", result.reuses_cover);
    return result;
}

XpsOptions ReadXpsOptions(const SDF::Obj* options) {
    const Record record(options);
    XpsOptions result;
    record.Read("ELEMENTLIMIT", result.element_limit);
    record.Read("RENDER", result.render);
    record.Read("PRINTMODE", result.print_mode);
    record.Read("THICKENLINES", result.thicken_lines);
    record.ReadOpposite("NOTHUMBS", result.thumbnails);
    record.Read("OPENXPS", result.open_xps);
    record.Read("MASKRENDER", result.opacity_mask_workaround);
    record.Read("ISPDFPRIME", result.is_pdf_prime);
    record.Read("THUMB_SIZE", result.thumbnail_size);
    record.Read("PREFER_JPEG", result.prefer_jpeg);
    if (const SDF::Obj* value = record.Find("JPEG_QUALITY"); value && value->GetNumber() != -1)
        record.Read("JPEG_QUALITY", result.jpeg_quality);
    record.Read("REMOVE_ROTATED_TEXT", result.remove_rotated_text);
    record.Read("URL_LINKS", result.url_links);
    record.Read("ANNOTATION_OUTPUT", result.annotation_output, {"FLATTEN", "INTERNAL", "EXTERNAL"});
    record.Read("EXTERNAL_PARTS", result.external_parts);
    record.Read("ENCRYPT_PASSWORD", result.encryption_password);
    record.Read("OVERPRINT_MODE", result.overprint, {"OFF", "ON", "PDFX"});
    ReadFlattenOptions(record, result.flatten);
    return result;
}

SvgOptions ReadSvgOptions(const SDF::Obj* options) {
    const Record record(options);
    SvgOptions result;
    const struct {
        const char* key;
        bool& setting;
        bool is_opposite;
    } switches[] = {
        {"EMBEDIMAGES",             result.embed_images,                   false},
        {"NOFONTS",                 result.write_fonts,                    true },
        {"NOUNICODE",               result.unicode,                        true },
        {"INDIVIDUALCHARPLACEMENT", result.individual_character_placement, false},
        {"REMOVECHARPLACEMENT",     result.character_placement,            true },
        {"SVGFONTS",                result.svg_fonts,                      false},
        {"EMBEDFONTS",              result.embed_fonts,                    false},
        {"NOTHUMBS",                result.thumbnails,                     true },
        {"NOXMLDOC",                result.xml_index,                      true },
        {"SVGZ",                    result.compress,                       false},
        {"OMITDTD",                 result.omit_dtd,                       false},
        {"NOANNOTS",                result.annotations,                    true },
    };
    for (const auto& [key, setting, is_opposite] : switches)
        if (const SDF::Obj* value = record.Find(key); value && value->IsBool())
            setting = value->GetBool() != is_opposite;
    record.Read("THUMB_SIZE", result.thumbnail_size);
    ReadFlattenOptions(record, result.flatten);
    result.dpi = result.flatten.dpi;
    result.max_image_pixels = result.flatten.max_image_pixels;
    return result;
}

TiffOptions ReadTiffOptions(const SDF::Obj* options) {
    const Record record(options);
    TiffOptions result;
    record.Read("BOX", result.box, {"media", "crop", "bleed", "trim", "art"});
    record.Read("ROTATE", result.rotate, {"0", "90", "180", "270"});
    record.Read("PAGES", result.pages);
    record.Read("OVERPRINT", result.overprint, {"off", "on", "pdfx"});
    record.Read("DITHER", result.dither);
    record.Read("GRAY", result.gray);
    record.Read("MONO", result.mono);
    record.Read("ANNOTS", result.annotations);
    record.Read("SMOOTH", result.smooth);
    record.Read("PRINTMODE", result.print_mode);
    record.Read("PALETTIZED", result.palettized);
    record.Read("DPI", result.dpi);
    record.Read("GAMMA", result.gamma);
    record.Read("HRES", result.width);
    record.Read("VRES", result.height);
    result.clip = ReadClip(record);
    return result;
}

}  // namespace vnx::PDF::convert_detail
