#include "PDF/Color/TintSpace.h"

#include <algorithm>

#include "PDF/Function/FunctionImpl.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Color {

TintSpace::TintSpace(SDF::Obj* cs_obj, ColorSpace::Type type, std::vector<std::string> names)
    : ColorSpaceImpl(cs_obj, type, static_cast<int>(names.size())),
      m_tint_transform(cs_obj->GetAt(3)),
      m_alternate(ReadUnderlying(cs_obj->GetAt(2))),
      m_names(std::move(names)),
      m_process_indices(m_names.size(), -1) {
    m_is_none = !m_names.empty() && std::ranges::count(m_names, "None") == std::ssize(m_names);
    for (int i = 0; i < GetComponentNum(); ++i) {
        const int process_index = GetProcessIndex(m_names[i]);
        if (process_index >= 0 && m_process_positions[process_index] == 0) {
            m_process_positions[process_index] = i + 1;
            m_process_indices[i] = process_index;
        }
    }
}

TintSpace::TintSpace(const TintSpace& other, const ColorSpace& alternate) : TintSpace(other) {
    m_alternate = alternate;
}

int TintSpace::GetProcessIndex(std::string_view name) {
    constexpr std::string_view e_names[] = {"Cyan", "Magenta", "Yellow", "Black"};
    const auto found = std::ranges::find(e_names, name);
    return found != std::end(e_names) ? static_cast<int>(found - e_names) : -1;
}

void TintSpace::InitColor(double* out_colorants) const { std::fill_n(out_colorants, GetComponentNum(), 1.0); }

void TintSpace::Convert(DeviceModel target, const double* in, double* out) const {
    const FunctionImpl& function = m_tint_transform.Impl();
    const ColorSpaceImpl& alternate = m_alternate.Impl();

    double color[Function::e_max_cardinality];
    if (function.GetInputCardinality() > GetComponentNum()) {
        std::fill(std::copy_n(in, GetComponentNum(), color), color + function.GetInputCardinality(), 0.0);
        in = color;
    }
    function.Eval(in, color);
    for (int i = function.GetOutputCardinality(); i < alternate.GetComponentNum(); ++i)
        color[i] = 0;
    alternate.Convert(target, color, out);
}

const int* TintSpace::GetProcessColorants() const {
    return m_process_positions != std::array<int, 4>{} ? m_process_positions.data() : nullptr;
}

const int* TintSpace::GetProcessColorantIndices() const {
    return GetProcessColorants() ? m_process_indices.data() : nullptr;
}

}  // namespace vnx::PDF::Color
