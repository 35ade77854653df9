#include "PDF/Render/GraphicsStateVisitor.h"

#include <vector>

namespace vnx::PDF {
namespace {

constexpr size_t e_max_visited = 1000;

}  // namespace

void GraphicsStateVisitor::Visit(const SDF::Obj* resources) {
    std::vector<const SDF::Obj*> pending;
    if (resources)
        pending.push_back(resources);
    while (!pending.empty() && !MayUseBlending() && !Common::IsCancelled(mp_cancel)) {
        const SDF::Obj& obj = *pending.back();
        pending.pop_back();
        if (!Enter(obj))
            continue;
        if (obj.IsArray()) {
            pending.insert(pending.end(), obj.Elements().begin(), obj.Elements().end());
        } else if (obj.HasDict() && !(obj.IsIndirect() && LeadsOffThePage(obj))) {
            const SDF::Obj* mode = obj.IsDict() ? obj.FindObj("BM") : nullptr;
            m_has_found = mode && !mode->IsName("Normal");
            for (const auto [key, value] : obj.Entries())
                pending.push_back(value);
        }
    }
}

/// Dictionaries and indirect objects are entered once, and count towards the limit.
bool GraphicsStateVisitor::Enter(const SDF::Obj& obj) {
    if (!obj.IsIndirect() && !obj.IsDict())
        return obj.IsArray() && !m_visited.contains(&obj);
    const bool is_new = m_visited.insert(SDF::Identity(&obj)).second;
    m_has_given_up = m_visited.size() > e_max_visited;
    return is_new;
}

bool GraphicsStateVisitor::LeadsOffThePage(const SDF::Obj& dict) {
    const std::string_view type = dict.FindName("Type");
    if (type != "Page" && type != "Pages")
        return type == "Annot" || type == "Annots";
    if (m_has_seen_page)
        return true;
    m_has_seen_page = true;
    m_visited.insert(SDF::Identity(dict.FindObj("Annots")));
    return false;
}

}  // namespace vnx::PDF
