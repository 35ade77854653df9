#include "XPS/FixedPage.h"

#include "XPS/MarkupReader.h"
#include "XPS/Resources/Values.h"
#include "XPS/WriteContext.h"

namespace vnx::xps {

FixedPage::FixedPage(double page_width, double page_height, std::string page_language)
    : width(page_width),
      height(page_height),
      content_box(0, 0, width, height),
      bleed_box(content_box),
      language(std::move(page_language)) {}

void FixedPage::Parse(const MarkupReader& reader) {
    VNX_CHECK(reader.IsElement("FixedPage"), "FixedPage is not correctly accessed");
    width = reader.GetNumber("Width", width);
    height = reader.GetNumber("Height", height);
    const auto parse_box = [&](std::string_view name) {
        const std::string* const box = reader.FindAttribute(name);
        return box ? ParseRect(*box) : CommonRect(0, 0, width, height);
    };
    content_box = parse_box("ContentBox");
    bleed_box = parse_box("BleedBox");
    const std::string* const lang = reader.FindAttribute(Vocabulary::e_xml, "lang");
    language = lang ? *lang : "";
    name = reader.GetAttribute("Name");
}

void FixedPage::Write(WriteContext& context, Filters::FilterWriter& writer) const {
    const std::string address(context.is_open_xps ? e_open_xps_address : e_xps_address);
    writer.WriteString("<FixedPage");
    WriteAttribute(writer, "xmlns", address);
    WriteAttribute(writer, "xmlns:x", address + std::string(e_resource_key_suffix));
    WriteRequiredAttribute(writer, "xml:lang", language);
    WriteAttribute(writer, "Width", width);
    WriteAttribute(writer, "Height", height);
    if (context.is_xps) {
        const CommonRect whole(0, 0, width, height);
        for (const auto& [box_name, box] : {
                 std::pair("ContentBox", &content_box), {"BleedBox", &bleed_box}
        }) {
            if (box->ApproxEqual(whole))
                continue;
            writer.WriteString(std::string(" ") + box_name + "=");
            WriteRect(writer, *box);
        }
        WriteAttribute(writer, "Name", name);
    }
    writer.WriteString(">\n");
    if (!resources.IsEmpty()) {
        writer.WriteString("<FixedPage.Resources>\n");
        resources.Write(context, writer);
        writer.WriteString("</FixedPage.Resources>\n");
    }
}

}  // namespace vnx::xps
