/*
 * Builds a document as a body of sections and turns it into pages. Elements are made by the
 * resource provider, and new ones go to the current section unless they are put behind a given
 * sibling. Paginate first validates the whole body, then takes the sections in order and lets each
 * fill pages until it is finished. Several sections can share a page.
 */
#include "Layout/SimpleFlowDocument.h"

#include <memory>

#include "Layout/LayoutException.h"
#include "Layout/MutableSection.h"
#include "Layout/Table/SimpleTable.h"
#include "Layout/Text/SimpleParagraph.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {
namespace {

// Collects the errors of the whole body into one exception, one to a line, so that the caller sees
// them together.
void CheckDocument(const SimpleGroup& body) {
    std::vector<std::string> errors;
    if (body.Validate(errors))
        return;
    std::string message;
    for (const std::string& error : errors)
        message += message.empty() ? error : '\n' + error;
    VNX_THROW_AS(BadDocumentException, message);
}

}  // namespace

SimpleFlowDocument::SimpleFlowDocument() : m_body(m_resources) {
    DefaultParagraphStyle().SetFontFace("courier");
    // Sets the current section, which has no value before this and which the adding methods use
    // without a check.
    AddSection();
}

DocumentSection& SimpleFlowDocument::AddSection() {
    m_current_section = &m_resources.Make<DocumentSection>(m_resources);
    m_body.AddChild(*m_current_section);
    return *m_current_section;
}

SimpleParagraph& SimpleFlowDocument::MakeParagraph() {
    return m_resources.Make<SimpleParagraph>(m_resources, DefaultParagraphStyle());
}

SimpleParagraph& SimpleFlowDocument::AddParagraph() {
    SimpleParagraph& paragraph = MakeParagraph();
    m_current_section->AddChild(paragraph);
    return paragraph;
}

// The paragraph goes where the sibling is, which needn't be in the current section.
SimpleParagraph& SimpleFlowDocument::AddParagraphAfter(iContentElement& sibling) {
    SimpleParagraph& paragraph = MakeParagraph();
    sibling.InsertAfter(paragraph);
    return paragraph;
}

SimpleTable& SimpleFlowDocument::AddTable() {
    auto& table = m_resources.Make<SimpleTable>(m_resources, DefaultParagraphStyle());
    m_current_section->AddChild(table);
    return table;
}

void SimpleFlowDocument::Paginate(const PaginationDescription& description, iContentHandler& handler) {
    CheckDocument(m_body);
    PaginationContextCore core(m_resources, description, handler);
    // The cast holds because AddSection alone adds children to the body.
    auto* next = static_cast<DocumentSection*>(m_body.FirstChild());
    std::unique_ptr<MutableSection> section;
    // Moves on to the next section, or to null after the last, which ends the page loop. A section
    // is constructed only when its predecessor is finished, with the same core.
    const auto begin_next = [&] {
        section = next ? std::make_unique<MutableSection>(*next, core) : nullptr;
        next = next ? static_cast<DocumentSection*>(next->Next()) : nullptr;
    };

    for (begin_next(); section;) {
        ++core.m_actual_page_num;
        const IntVec2 size = section->GetPageSize();
        handler.BeginPage(size.x, size.y);
        // A section that begins on a later page leaves this one empty.
        while (section && section->ActualPageNum() == core.m_actual_page_num) {
            section->PlacePageContent();
            if (section->IsFinished())
                begin_next();
        }
        handler.EndPage();
    }
}

void SimpleFlowDocument::Describe(iDescriptionWriter& writer) const {
    m_body.Describe(*writer.AddChild("Body Sections"));
}

}  // namespace vnx::Layout
