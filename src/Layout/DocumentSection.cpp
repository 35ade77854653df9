#include "Layout/DocumentSection.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Layout/LayoutException.h"
#include "Layout/ResourceProvider.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {
namespace {

DocumentSection* FindForPage(DocumentSection* const (&sections)[4], uint32_t number, uint32_t page_of_section) {
    if ((number == 1 || page_of_section == 0) && sections[PageFirst])
        return sections[PageFirst];
    return sections[number % 2 ? PageOdd : PageEven];
}

}  // namespace

uint32_t GetNextPageNum(SectionPageBreakType type, uint32_t page) {
    switch (type) {
        case SectionPageBreakType::Default:
            return page + 1;
        case SectionPageBreakType::NextOdd:
            return page + 1 + page % 2;
        case SectionPageBreakType::NextEven:
            return page + 2 - page % 2;
        case SectionPageBreakType::None:
            return std::max(page, 1u);
        default:
            VNX_THROW_AS(LayoutException, "Unexpected page break type");
    }
}

std::vector<ColumnWidth> BuildColumns(const std::vector<Column>& columns, int32_t allowed_width) {
    std::vector<ColumnWidth> built;
    std::vector<double> shares;
    int64_t taken = 0;
    double all_shares = 0;
    for (const Column& column : columns) {
        const int32_t width = column.percentage_width == 0 ? FromPoints(column.absolute_width) : 0;
        if (taken >= allowed_width || taken + width > allowed_width)
            break;
        built.push_back({width, FromPoints(column.space_after)});
        shares.push_back(column.percentage_width);
        all_shares += column.percentage_width;
        taken += width + built.back().space_after;
    }
    if (built.empty())
        return {
            {allowed_width, 0}
        };
    taken -= std::exchange(built.back().space_after, 0);
    for (size_t i = 0; i < built.size(); ++i) {
        if (shares[i] != 0)
            built[i].width = static_cast<int32_t>(std::nearbyint((allowed_width - taken) * shares[i] / all_shares));
    }
    return built;
}

DocumentSection& DocumentSection::GetOrCreate(ByRole& sections, PageOddEvenProperty role) {
    LAYOUT_CHECK(role > 0 && role < 4);
    if (!sections[role])
        sections[role] = &Resources().Make<DocumentSection>(Resources());
    return *sections[role];
}

DocumentSection* DocumentSection::HeaderForPageNum(uint32_t number, uint32_t page_of_section) const {
    return FindForPage(m_headers, number, page_of_section);
}

DocumentSection* DocumentSection::FooterForPageNum(uint32_t number, uint32_t page_of_section) const {
    return FindForPage(m_footers, number, page_of_section);
}

bool DocumentSection::Validate(std::vector<std::string>& errors) const {
    bool is_valid = SimpleGroup::Validate(errors);
    for (const auto* sections : {&m_headers, &m_footers})
        for (const DocumentSection* section : *sections)
            is_valid &= !section || section->Validate(errors);
    return is_valid;
}

void DocumentSection::Describe(iDescriptionWriter& writer) const {
    for (const Column& column : m_columns) {
        const auto child = writer.AddChild("Columns");
        child->WriteText("Type", "Column");
        child->WriteDouble("PercentageWidth", column.percentage_width);
        child->WriteDouble("AbsoluteWidth", column.absolute_width);
        // Callers rely on this key: never mend it.
        child->WriteBool("ColumnSeperator", column.column_separator);
        child->WriteDouble("SpaceAfter", column.space_after);
    }
    iContentNode::Describe(writer);
}

}  // namespace vnx::Layout
