#include "Layout/PageDescription.h"

#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {

void SimpleSectionDescription::SetMargins(double left, double top, double right, double bottom) {
    left_margin = left;
    top_margin = top;
    right_margin = right;
    bottom_margin = bottom;
}

void SimpleSectionDescription::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "iSectionDescription");
    writer.WriteBool("OverFlowsToNextSection", overflows_to_next_section);
    writer.WriteDouble("LeftMargin", left_margin);
    writer.WriteDouble("RightMargin", right_margin);
    writer.WriteDouble("TopMargin", top_margin);
    writer.WriteDouble("BottomMargin", bottom_margin);
    writer.WriteDouble("PageWidth", page_width);
    writer.WriteDouble("PageHeight", page_height);
    writer.WriteUnsigned("FirstPageNumber", first_page_number);
}

const SimpleSectionDescription& PaginationDescription::GetSectionDescription(const DocumentSection& section) const {
    const auto found = m_sections.find(&section);
    return found == m_sections.end() ? m_default : found->second;
}

void PaginationDescription::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "iPaginationDescription");
    m_default.Describe(*writer.AddChild("DefaultSectionDescription"));
}

}  // namespace vnx::Layout
