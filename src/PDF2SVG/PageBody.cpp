#include "PDF2SVG/PageBody.h"

#include "PDF/Geometry/DeviceGeometry.h"
#include "PDF2SVG/SvgMarkup.h"

namespace vnx::pdf2svg {
namespace {

/// XML readers refuse what is nested deeper than some 250 elements. Unlike others, levels can do without a group.
constexpr size_t e_max_groups_for_levels = 150;

}  // namespace

bool PageBody::PlaceAt(const Common::Matrix2D& ctm) {
    if (ctm == m_matrix)
        return true;
    if (!PDF::IsInvertible(ctm))
        return false;
    if (m_groups.size() > m_levels.back() && m_groups.back().only_transforms)
        EndGroup();
    const Common::Matrix2D step = m_matrix.Inverse() * ctm;
    if (!IsNearIdentity(step)) {
        std::string attributes;
        AppendAttribute("id", MakeId("xfrm"), attributes);
        AppendTransform(step, attributes);
        BeginGroup(m_text.size(), attributes, ctm, /*only_transforms=*/true);
    }
    return true;
}

void PageBody::BeginLevel(std::string_view kind) {
    m_levels.push_back(m_groups.size());
    if (m_groups.size() < e_max_groups_for_levels) {
        std::string attributes;
        AppendAttribute("id", MakeId(kind), attributes);
        BeginGroup(m_text.size(), attributes, m_matrix, /*only_transforms=*/false);
    }
}

void PageBody::EndLevel() {
    if (m_levels.size() <= m_first_level)
        return;
    while (m_groups.size() > m_levels.back())
        EndGroup();
    m_levels.pop_back();
}

void PageBody::Clip(std::string_view shapes, bool is_winding, std::string_view clip_attributes) {
    const size_t start = m_text.size();
    const std::string id = MakeId("clp");
    m_text += "<clipPath id=\"" + id + "\" clip-rule=\"" + (is_winding ? "nonzero" : "evenodd") + "\"";
    m_text.append(clip_attributes).append(">\n").append(shapes).append("</clipPath>\n");
    BeginGroup(start, " clip-path=\"url(#" + id + ")\"", m_matrix, /*only_transforms=*/false);
}

void PageBody::BeginGroup(size_t start, std::string_view attributes, const Common::Matrix2D& matrix,
                          bool only_transforms) {
    m_text.append("<g").append(attributes).append(">\n");
    m_groups.push_back({start, m_text.size(), m_matrix, only_transforms});
    m_matrix = matrix;
}

void PageBody::EndGroup() {
    const Group& group = m_groups.back();
    if (m_text.size() == group.content_start)
        m_text.resize(group.start);
    else
        m_text += "</g>\n";
    m_matrix = group.outside;
    m_groups.pop_back();
}

std::string PageBody::MakeId(std::string_view kind) {
    const bool is_group = kind == "q" || kind == "xfrm" || kind == "frm";
    const auto counter = m_counters.emplace(is_group ? "g" : kind, 0).first;
    return std::string(kind) + std::to_string(++counter->second);
}

const std::string* PageBody::FindId(const std::string& key) const {
    const auto found = m_ids.find(key);
    return found == m_ids.end() ? nullptr : &found->second.text;
}

void PageBody::TakeBack(size_t size) {
    m_text.resize(size);
    std::erase_if(m_ids, [size](const auto& id) { return id.second.position >= size; });
}

}  // namespace vnx::pdf2svg
