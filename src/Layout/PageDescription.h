#pragma once

#include <cstdint>
#include <map>

namespace vnx::Layout {

class DocumentSection;
class iDescriptionWriter;

/// The pages of a section. Lengths are in points.
struct SimpleSectionDescription {
    double left_margin = 0, top_margin = 0, right_margin = 0, bottom_margin = 0;
    double page_width = 0, page_height = 0;
    uint32_t first_page_number = 0;         ///< 0: the pages count on from those before
    bool overflows_to_next_section = true;  ///< only stored

    double GetContentWidth() const { return page_width - right_margin - left_margin; }
    double GetContentHeight() const { return page_height - bottom_margin - top_margin; }
    void SetMargins(double left, double top, double right, double bottom);
    void Describe(iDescriptionWriter& writer) const;
};

/// The pages of a whole document. Headers and footers are sections too.
class PaginationDescription {
public:
    explicit PaginationDescription(const SimpleSectionDescription& default_description = {})
        : m_default(default_description) {}

    /// For all sections without a description of their own.
    SimpleSectionDescription& DefaultSectionDescription() { return m_default; }
    const SimpleSectionDescription& GetSectionDescription(const DocumentSection& section) const;
    /// That of the section itself; a new one is empty.
    SimpleSectionDescription& CreateSectionDescription(const DocumentSection& section) { return m_sections[&section]; }

    void Describe(iDescriptionWriter& writer) const;

private:
    SimpleSectionDescription m_default;
    std::map<const DocumentSection*, SimpleSectionDescription> m_sections;
};

}  // namespace vnx::Layout
