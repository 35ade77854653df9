#pragma once

#include "Layout/DocumentSection.h"
#include "Layout/PageDescription.h"
#include "Layout/ResourceProvider.h"

namespace vnx::Layout {

class SimpleParagraph;
class SimpleTable;

/// Content that is laid out on pages when it is complete: sections, with paragraphs and other elements in them.
class SimpleFlowDocument {
public:
    SimpleFlowDocument();

    /// For the paragraphs that are added from now on.
    SimpleParagraphStyle& DefaultParagraphStyle() { return m_resources.StyleManager().GetDefaultParagraphStyle(); }
    /// A font program, for the texts whose font face has that name. Others use installed fonts.
    void AddResource(std::string name, FT::FreeTypeLibrary::FontData bytes) {
        m_resources.AddResource(std::move(name), std::move(bytes));
    }
    ResourceProvider& Resources() { return m_resources; }

    DocumentSection& AddSection();
    /// The one that new elements go to; a document begins with one.
    DocumentSection& CurrentSection() { return *m_current_section; }
    SimpleParagraph& AddParagraph();
    SimpleParagraph& AddParagraphAfter(iContentElement& sibling);
    SimpleTable& AddTable();

    /// Throws `BadDocumentException` before the first page when the document is malformed.
    void Paginate(const PaginationDescription& description, iContentHandler& handler);
    void Paginate(const SimpleSectionDescription& description, iContentHandler& handler) {
        Paginate(PaginationDescription(description), handler);
    }

    void Describe(iDescriptionWriter& writer) const;

private:
    SimpleParagraph& MakeParagraph();

    ResourceProvider m_resources;
    SimpleGroup m_body;
    DocumentSection* m_current_section;
};

}  // namespace vnx::Layout
