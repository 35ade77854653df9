#include "Silverlight/DocumentParts.h"

#include "Common/NumberText.h"
#include "Common/Numeric.h"
#include "PDF2XPS/DocumentLinks.h"
#include "SDF/Damage.h"
#include "SDF/Obj.h"
#include "XPS/Vocabulary.h"

namespace vnx::silverlight {

using pdf2xps::PackageWriter;

namespace {

constexpr const char* e_declaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";

constexpr struct {
    const char *extension, *type;
} content_types[] = {
    {"rels",   "application/vnd.openxmlformats-package.relationships+xml"},
    {"fdseq",  "application/vnd.ms-package.xps-fixeddocumentsequence+xml"},
    {"fdoc",   "application/vnd.ms-package.xps-fixeddocument+xml"        },
    {"xaml",   "application/vnd.ms-package.xps-fixedpage+xml"            },
    {"tif",    "image/tiff"                                              },
    {"jpg",    "image/jpeg"                                              },
    {"png",    "image/png"                                               },
    {"xml",    "application/xml"                                         },
    {"dict",   "application/vnd.ms-package.xps-resourcedictionary+xml"   },
    {"odttf",  "application/vnd.ms-package.obfuscated-opentype"          },
    {"struct", "application/vnd.ms-package.xps-documentstructure+xml"    },
};

std::string Quote(std::initializer_list<std::string_view> pieces) {
    std::string text = "\"";
    for (const std::string_view piece : pieces)
        text += piece;
    return text + '"';
}

void WriteText(PackageWriter& package, const std::string& name, const std::string& text) {
    package.WritePart(name, [&](Filters::FilterWriter& part) { part.WriteString(text); });
}

/// Empty when the outline can't be read.
xps::DocumentStructure ReadOutline(PDF::PDFDoc& doc) {
    xps::DocumentStructure structure;
    SDF::SurviveDamage(*doc.GetTrailer(), [&] { structure = pdf2xps::MakeDocumentStructure(doc); });
    return structure;
}

std::string ListPages(PDF::PDFDoc& doc, const SilverOptions& options) {
    std::string text = e_declaration;
    text += "<FixedDocument xmlns=" + Quote({xps::e_xps_address}) + " xmlns:vnx=" + Quote({xps::e_extension_address}) +
            " xmlns:mc=" + Quote({xps::e_compatibility_address}) + " mc:Ignorable=\"vnx\">\n";
    text += "<vnx:Silver Version=\"1.3\" RequiresClient=\"1.2\" FullSupport=\"1.2";
    if (!options.thumbnails)
        text += "\" IncludesThumbs=\"false";
    else if (options.HasJpegThumbnails())
        text += "\" JPGThumbs=\"true";
    text += "\"/>\n";

    const auto format = [](double points) {
        const double units = points * 96 / 72;
        return Common::FormatGeneral(Common::SaturateCast<uint32_t>(units), 4);
    };
    for (PDF::PageIterator page = doc.PageBegin(); page != doc.PageEnd(); ++page)
        text += "<PageContent Source=\"/Pages/" + std::to_string(page.GetPageNumber()) + ".xaml\" Width=\"" +
                format(page->GetPageWidth()) + "\" Height=\"" + format(page->GetPageHeight()) + "\"/>\n";
    return text + "</FixedDocument>\n";
}

}  // namespace

std::string BeginRelationships() {
    return e_declaration + ("<Relationships xmlns=" + Quote({xps::e_relationships_address})) + ">\n";
}

void WriteOpeningParts(PDF::PDFDoc& doc, const SilverOptions& options, const xps::WriteContext& context,
                       PackageWriter& package) {
    WriteText(package, "Document/FixedDocument.fdoc", ListPages(doc, options));
    if (const xps::DocumentStructure outline = ReadOutline(doc); !outline.outline.empty())
        package.WritePart("Document/Structure/DocStruct.struct", [&](Filters::FilterWriter& part) {
            part.WriteString(e_declaration);
            outline.Write(context, part);
        });
    xps::CoreProperties properties;
    SDF::SurviveDamage(*doc.GetTrailer(), [&] { properties = pdf2xps::MakeCoreProperties(doc); });
    package.WritePart("Document/DocProps/core.xml", [&](Filters::FilterWriter& part) {
        part.WriteString(e_declaration);
        properties.Write(part);
    });
}

void WriteClosingParts(PDF::PDFDoc& doc, PackageWriter& package) {
    WriteText(package, "FixedDocumentSequence.fdseq",
              e_declaration + ("<FixedDocumentSequence xmlns=" + Quote({xps::e_xps_address})) +
                  ">\n<DocumentReference Source=\"/Document/FixedDocument.fdoc\"/>\n</FixedDocumentSequence>\n");

    std::string types = e_declaration + ("<Types xmlns=" + Quote({xps::e_content_types_address})) + ">\n";
    for (const auto& [extension, type] : content_types) {
        const bool is_plain_font = package.IsFolder() && std::string_view(extension) == "odttf";
        types += "<Default Extension=" + Quote({is_plain_font ? "otf" : extension}) +
                 " ContentType=" + Quote({is_plain_font ? "application/vnd.ms-opentype" : type}) + "/>\n";
    }
    types +=
        "<Override PartName=\"/Document/DocProps/core.xml\" "
        "ContentType=\"application/vnd.openxmlformats-package.core-properties+xml\"/></Types>\n";
    WriteText(package, "[Content_Types].xml", types);

    if (!ReadOutline(doc).outline.empty())
        WriteText(package, "Document/_rels/FixedDocument.fdoc.rels",
                  BeginRelationships() +
                      "<Relationship Id=\"D0\" Type=" + Quote({xps::e_xps_address, xps::e_structure_suffix}) +
                      " Target=\"/Document/Structure/DocStruct.struct\"/>\n</Relationships>");
    WriteText(package, "_rels/.rels",
              BeginRelationships() + "<Relationship Id=\"R3\" Type=" + Quote({xps::e_core_properties_type}) +
                  " Target=\"/Document/DocProps/core.xml\"/><Relationship Id=\"R1\" Type=" +
                  Quote({xps::e_xps_address, xps::e_start_suffix}) +
                  " Target=\"FixedDocumentSequence.fdseq\"/>\n</Relationships>\n");
}

}  // namespace vnx::silverlight
