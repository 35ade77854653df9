#include "DLA/Output/TaggedCopy.h"

#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/ElementBuilder.h"
#include "PDF/Pages/PageImporter.h"
#include "PDF/Struct/STree.h"
#include "PDF/Writer/RewriteLevel.h"
#include "SDF/Dict.h"

namespace vnx::DLA {

using PDF::Element;
using SDF::Obj;

TaggedCopy::TaggedCopy(const PDF::PDFDoc& source) : m_doc(PDF::CopyForConversion(source)) {
    PDF::Struct::STree::Create(m_doc.GetSDFDoc());
}

void TaggedCopy::TagPage(int page_num) {
    const PDF::Page page = m_doc.GetPage(page_num);
    PDF::ElementBuilder builder;
    PDF::ElementReaderImpl reader;
    PDF::ElementWriter writer;
    reader.Begin(page);
    writer.Begin(page, PDF::ElementWriter::e_replacement, /*page_coord_sys=*/false);
    int text_count = 0;
    const Obj* const content = RewriteLevel(reader, writer, [&](Element& element) {
        if (element.GetType() != Element::e_text) {
            writer.WriteElement(&element);
            return;
        }
        auto properties = std::make_unique<SDF::Dict>();
        properties->PutNumber("MCID", text_count++);
        writer.WriteElement(builder.CreateMarkedContentBegin(std::move(properties)));
        writer.WriteElement(&element);
        writer.WriteElement(builder.CreateMarkedContentEnd());
    });
    if (!content)  // it stays as it was
        return;
    SDF::SDFDoc& doc = m_doc.GetSDFDoc();
    PDF::Struct::STree tree = PDF::Struct::STree::Create(doc);
    for (int i = 0; i < text_count; ++i) {
        auto paragraph = PDF::Struct::SElement::Create(doc, "P");
        tree.Insert(paragraph, -1);
        paragraph.CreateContentItem(doc, page.GetSDFObj());
    }
}

void TaggedCopy::Save(const UString& path) {
    m_doc.GetRoot()->PutDict("MarkInfo")->PutBool("Marked", true);
    m_doc.GetSDFDoc().Save(path, SDF::SDFDoc::e_linearized, nullptr, "%PDF-1.5");
}

}  // namespace vnx::DLA
