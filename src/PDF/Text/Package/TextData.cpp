#include "PDF/Text/Package/TextData.h"

#include "Common/NumberText.h"
#include "Common/PlaneGeometry.h"
#include "Common/Unicode.h"
#include "Common/XMLEscape.h"
#include "PDF/Text/TextExtractorImpl.h"
#include "PDF/TextExtractor.h"
#include "SDF/Damage.h"

namespace vnx::PDF {

namespace {

constexpr double e_cos_half_degree = 0.99996192306, e_sin_half_degree = 0.0087265355;

/// Items between commas.
class List {
public:
    void Add(std::string_view item) {
        if (!m_text.empty())
            m_text += ',';
        m_text += item;
    }
    /// With two decimals and eight digits at most.
    void AddNumbers(std::initializer_list<double> numbers) {
        for (const double number : numbers)
            Add(Common::FormatGeneral(std::floor(number * 100 + 0.5) / 100, 8));
    }
    std::string Take() { return std::move(m_text); }

private:
    std::string m_text;
};

Common::Matrix2D GetPackageMatrix(const Page& page) {
    constexpr double e_scale = 96 / 72.0;
    return Common::Matrix2D(e_scale, 0, 0, e_scale, 0, 0) * page.GetDefaultMatrix(true);
}

/// How many of the boxes stand in a row with the first.
size_t CountRow(std::span<const TextQuad> quads) {
    const TextQuad& first = quads[0];
    const double tolerance = std::abs((first[3].y - first[0].y + first[2].y - first[1].y) * 0.5) * 0.1;
    const auto is_in_row = [&](const TextQuad& quad) {
        return std::abs(quad[0].y - first[0].y) < tolerance && std::abs(quad[3].y - first[3].y) < tolerance &&
               IsHorizontalRect(quad);
    };
    return std::find_if_not(quads.begin() + 1, quads.end(), is_in_row) - quads.begin();
}

void AddRow(std::span<const TextQuad> row, List& list) {
    const TextQuad& first = row[0];
    list.Add(row.size() == 1 ? "R" : "S");
    if (row.size() == 1)
        return list.AddNumbers({first[0].x, first[0].y, first[2].x, first[2].y});
    list.AddNumbers({first[0].y, first[3].y});
    for (const TextQuad& quad : row)
        list.AddNumbers({quad[0].x, quad[1].x});
}

std::string Element(const std::string& name, const std::string& content) {
    return "\n\n<" + name + ">" + content + "</" + name + ">";
}

std::string FormatElements(const TextExtractorImpl& store, const Common::Matrix2D& matrix) {
    List offsets, structure;
    for (const int32_t offset : store.GetSourceOffsets())
        offsets.Add(std::to_string(offset));
    for (const double number : store.ExportStructure(matrix))
        structure.AddNumbers({number});
    std::vector<TextQuad> quads = store.GetCharQuads().GetRange(0, store.GetCharQuads().GetCount());
    for (TextQuad& quad : quads)
        quad = Transformed(quad, matrix);

    return Element("UnicodeString", Common::XMLEscapeToUtf8(Uni::ReplaceNonCharacters(store.GetText()))) +
           Element("Offsets", offsets.Take()) + Element("Struct", structure.Take()) +
           Element("Quads", CompressQuads(quads)) + '\n';
}

}  // namespace

bool IsHorizontalRect(const TextQuad& quad) {
    const Point bottom = Normalized(quad[1] - quad[0]), top = Normalized(quad[3] - quad[2]);
    return std::abs(bottom.x) >= e_cos_half_degree && std::abs(top.x) >= e_cos_half_degree &&
           std::abs(Dot(Normalized(quad[2] - quad[1]), bottom)) <= e_sin_half_degree;
}

std::string CompressQuads(std::span<const TextQuad> quads) {
    List list;
    for (bool follows_turned = false; !quads.empty();) {
        const bool is_turned = !IsHorizontalRect(quads[0]);
        const size_t count = is_turned ? 1 : CountRow(quads);
        if (is_turned) {
            if (!follows_turned)
                list.Add("Q");
            for (const Point& corner : quads[0])
                list.AddNumbers({corner.x, corner.y});
        } else {
            AddRow(quads.first(count), list);
        }
        follows_turned = is_turned;
        quads = quads.subspan(count);
    }
    return list.Take();
}

std::string FormatTextData(const Page& page) {
    TextExtractor extractor;
    SDF::SurviveDamage([&] { extractor.Begin(page); });
    const auto store = extractor.GetStore();
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<TextData xmlns=\"" + std::string(e_text_data_namespace) +
           "\">" + (store->GetText().empty() ? "" : FormatElements(*store, GetPackageMatrix(page))) + "\n</TextData>";
}

}  // namespace vnx::PDF
