#include "Silverlight/ResourceMap.h"

#include "Common/XMLEscape.h"
#include "Silverlight/DocumentParts.h"
#include "XPS/Vocabulary.h"

namespace vnx::silverlight {

using xps::WriteContext;

void ResourceMap::TakeRelationships(int page_number, Filters::FilterWriter& part) {
    std::string text = BeginRelationships();
    int id = 0;
    for (const std::string& name : m_pages[page_number]) {
        std::string type;
        switch (m_context.GetPartKind(name)) {
            case WriteContext::e_font:
            case WriteContext::e_dictionary:
            case WriteContext::e_jpeg:
            case WriteContext::e_png:
            case WriteContext::e_profile:
                type = std::string(xps::e_xps_address).append(xps::e_required_resource_suffix);
                break;
            case WriteContext::e_tiff:
            case WriteContext::e_thumbnail:
                type = e_thumbnail_type;
                break;
            default:
                continue;
        }
        text += "<Relationship Target=\"/" + Common::XMLEscapeUtf8(name) + "\" Id=\"R" + std::to_string(id++) +
                "\" Type=\"" + type + "\"/>\n";
    }
    part.WriteString(text + "</Relationships>\n");
    m_pages.erase(page_number);
}

}  // namespace vnx::silverlight
