#include "DLA/Output/SquareRegions.h"

#include "Common/NumberText.h"
#include "Common/XMLEscape.h"
#include "DLA/Tables/Table.h"

namespace vnx::DLA {

namespace {

std::string Attribute(std::string_view name, std::string_view value) {
    return " " + std::string(name) + "=\"" + Common::XMLEscapeUtf8(value) + "\"";
}

std::string JoinNumbers(const CommonRect& rect) {
    std::string text = Common::FormatGeneral(rect.x1);
    for (const double value : {rect.y1, rect.x2, rect.y2})
        text += "," + Common::FormatGeneral(value);
    return text;
}

}  // namespace

void AddTableSquares(const PageStore& page, int page_index, SquareRegionSet& squares) {
    const auto back = Common::Matrix2D::RotationMatrix(-page.rotation);  // from the reading frame
    const auto add = [&](const Region& region, const RegionColor& color, const std::string& title) {
        squares.pages[page_index].push_back(
            {region.m_bbox.GetTransformedBBox(back), color, std::to_string(region.m_id), title});
    };
    for (const auto& region : page.regions) {
        const auto* const table = dynamic_cast<const Table*>(region.get());
        if (!table)
            continue;
        add(*table, {1, 0, 0}, std::to_string(table->GetRowCount()) + "," + std::to_string(table->GetColumnCount()));
        for (const TextSegment* line : table->GetHeaderMembers())
            add(*line, {0, 0, 1}, "");
    }
}

std::string MakeXfdf(const SquareRegionSet& squares) {
    std::string xml =
        "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
        "<xfdf xmlns=\"http://ns.adobe.com/xfdf/\" xml:space=\"preserve\">\n\t<annots>\n";
    for (const auto& [page, records] : squares.pages) {
        const std::string page_attribute = Attribute("page", std::to_string(page));
        for (const SquareRecord& record : records) {
            xml += "\t\t<square" + page_attribute + Attribute("rect", JoinNumbers(record.rect)) +
                   Attribute("color", ColorToHex(record.color)) + Attribute("title", record.title);
            if (!record.subject.empty())
                xml += Attribute("subject", record.subject);
            xml += ">\n\t\t\t<popup open=\"no\" flags=\"print,nozoom,norotate\" rect=\"1,1,1,1\"" + page_attribute +
                   "/>\n\t\t</square>\n";
        }
    }
    return xml + "\t</annots>\n\t<f" + Attribute("href", Common::UStringToUtf8(squares.file_reference)) +
           "/>\n\t<ids/>\n</xfdf>\n";
}

}  // namespace vnx::DLA
