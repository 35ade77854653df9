#include "Support/MakeXps.h"

#include "Filters/MemoryFilter.h"
#include "ZIP/ZIPEncode.h"

namespace vnx::Test {
namespace {

const std::string xps = "http://schemas.microsoft.com/xps/2005/06";
const std::string package = "http://schemas.openxmlformats.org/package/2006";

std::string MakePage(const std::string& content) {
    if (content.starts_with("<FixedPage "))
        return content;
    return "<FixedPage xmlns='" + xps + "' xmlns:x='" + xps +
           "/resourcedictionary-key' Width='100' Height='100' xml:lang='en'>" + content + "</FixedPage>";
}

std::string MakeContentTypes() {
    const char* const types[][2] = {
        {"rels",   "application/vnd.openxmlformats-package.relationships+xml"},
        {"fdseq",  "application/vnd.ms-package.xps-fixeddocumentsequence+xml"},
        {"fdoc",   "application/vnd.ms-package.xps-fixeddocument+xml"        },
        {"fpage",  "application/vnd.ms-package.xps-fixedpage+xml"            },
        {"dict",   "application/vnd.ms-package.xps-resourcedictionary+xml"   },
        {"struct", "application/vnd.ms-package.xps-documentstructure+xml"    },
        {"odttf",  "application/vnd.ms-package.obfuscated-opentype"          },
        {"ttf",    "application/vnd.ms-opentype"                             },
        {"png",    "image/png"                                               },
        {"jpg",    "image/jpeg"                                              },
        {"tif",    "image/tiff"                                              },
        {"icc",    "application/vnd.ms-color.iccprofile"                     },
    };
    std::string text = "<Types xmlns='" + package + "/content-types'>";
    for (const auto& [extension, type] : types)
        text += std::string("<Default Extension='") + extension + "' ContentType='" + type + "'/>";
    return text + "</Types>";
}

}  // namespace

std::string MakePackage(const Parts& parts) {
    Filters::MemoryFilter output;
    Filters::zipencode::ZIPEncode zip(&output);
    for (const auto& [name, data] : parts) {
        Filters::zip::FileEntry entry;
        entry.name = name.substr(name.starts_with('/'));
        zip.AddEntry(entry);
        Filters::FilterWriter writer(zip);
        writer.WriteString(data);
        writer.Flush();
    }
    zip.Finish();
    const auto bytes = output.GetData();
    return {bytes.begin(), bytes.end()};
}

std::string MakeXps(const std::vector<std::string>& pages, const Parts& more) {
    Parts parts = more;
    std::string document = "<FixedDocument xmlns='" + xps + "'>";
    for (size_t i = 0; i < pages.size(); ++i) {
        const std::string name = "/" + std::to_string(i + 1) + ".fpage";
        document += "<PageContent Source='" + name + "'/>";
        parts.emplace(name, MakePage(pages[i]));
    }
    parts.emplace("/1.fdoc", document + "</FixedDocument>");
    parts.emplace("/1.fdseq", "<FixedDocumentSequence xmlns='" + xps +
                                  "'><DocumentReference Source='/1.fdoc'/></FixedDocumentSequence>");
    parts.emplace("/_rels/.rels", "<Relationships xmlns='" + package + "/relationships'><Relationship Id='r1' Type='" +
                                      xps + "/fixedrepresentation' Target='/1.fdseq'/></Relationships>");
    parts.emplace("/[Content_Types].xml", MakeContentTypes());
    return MakePackage(parts);
}

}  // namespace vnx::Test
