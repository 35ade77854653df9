#pragma once

#include "Layout/SimpleGroup.h"

namespace vnx::Layout {

/// On which pages a header or footer stands.
enum PageOddEvenProperty {
    ePageOddEvenPropertyInvalid,
    PageFirst,  ///< the first of the section, and any that is numbered 1
    PageEven,
    PageOdd
};

enum class SectionPageBreakType { eInvalid, Default, NextOdd, NextEven, None };

/// The page on which a section begins when `page` is the present one, or 0 before the first.
uint32_t GetNextPageNum(SectionPageBreakType type, uint32_t page);

struct Column {
    double percentage_width = 0;  ///< its share of what the others leave, if it has no width of its own
    double absolute_width = 0;    ///< in points
    bool column_separator = false;
    double space_after = 0;  ///< in points
};

/// A column in layout units.
struct ColumnWidth {
    int32_t width, space_after;
};

/// What fits of the columns into a content width; at least one.
std::vector<ColumnWidth> BuildColumns(const std::vector<Column>& columns, int32_t allowed_width);

/// Elements that follow each other down the columns of pages with a geometry of their own. Headers and footers are
/// sections too.
class DocumentSection final : public SimpleGroup {
public:
    explicit DocumentSection(ResourceProvider& resources)
        : SimpleGroup(resources, {.vertical = eSeriesPlacementNextTo}) {}

    DocumentSection& GetOrCreateHeader(PageOddEvenProperty role) { return GetOrCreate(m_headers, role); }
    DocumentSection& GetOrCreateFooter(PageOddEvenProperty role) { return GetOrCreate(m_footers, role); }
    void RemoveHeader(PageOddEvenProperty role) { m_headers[role] = nullptr; }
    void RemoveFooter(PageOddEvenProperty role) { m_footers[role] = nullptr; }
    /// The one for a page, or null. Pages of the section count from 0.
    DocumentSection* HeaderForPageNum(uint32_t number, uint32_t page_of_section) const;
    DocumentSection* FooterForPageNum(uint32_t number, uint32_t page_of_section) const;

    bool Validate(std::vector<std::string>& errors) const override;
    void Describe(iDescriptionWriter& writer) const override;

    SectionPageBreakType m_page_break_type = SectionPageBreakType::Default;
    std::vector<Column> m_columns;

private:
    using ByRole = DocumentSection* [4];

    DocumentSection& GetOrCreate(ByRole& sections, PageOddEvenProperty role);

    ByRole m_headers = {}, m_footers = {};
};

}  // namespace vnx::Layout
