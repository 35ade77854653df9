#include "PDF/Shading/MeshReader.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Common/ExtractBits.h"
#include "Common/Numeric.h"
#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Utility/ObjReading.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF::Shd {

namespace {

int ReadBitWidth(const SDF::Obj& dict, const char* key) {
    const int width = dict.GetValue(key)->GetInt();
    VNX_CHECK(width >= 1 && width <= 32, std::string("Bad ") + key + " in shading");
    return width;
}

bool FitsFloat(double value) { return std::abs(value) <= std::numeric_limits<float>::max(); }

}  // namespace

MeshReader::MeshReader(const MeshShading& shading)
    : m_shading_type(shading.GetNumberForMessages()),
      m_color_space(shading.GetBaseColorSpace()),
      m_is_indexed(m_color_space.GetType() == ColorSpace::e_indexed),
      m_is_parametric(shading.IsParametric()),
      m_component_num(m_is_parametric ? 1
                      : m_is_indexed  ? m_color_space.Impl().GetBaseCompNum()
                                      : m_color_space.GetComponentNum()) {
    const SDF::Obj& stream = *shading.GetSDFObj();
    m_coordinate_bits = ReadBitWidth(stream, "BitsPerCoordinate");
    m_component_bits = ReadBitWidth(stream, "BitsPerComponent");
    if (shading.GetType() != Shading::e_lattice_gouraud_shading)
        m_flag_bits = ReadBitWidth(stream, "BitsPerFlag");

    ReadDecode(*stream.GetValue("Decode"));
    VNX_CHECK(m_color_ranges.size() == 1 || !(m_is_indexed || m_is_parametric), "Invalid parameter in " + Describe());
    m_data = SDF::ReadDecodedStream(stream);
}

void MeshReader::ReadDecode(const SDF::Obj& decode) {
    const char* const message = m_shading_type == 6 ? "Bad Decode Array" : "Bad Decode array";
    VNX_CHECK(decode.IsArray() && decode.Size() >= 6, message);
    const std::vector<double> numbers = ReadNumbers(decode);
    VNX_CHECK(std::ranges::all_of(numbers, FitsFloat), message);

    m_x_range = {numbers[0], numbers[1]};
    m_y_range = {numbers[2], numbers[3]};
    for (size_t i = 4; i + 1 < numbers.size() && m_color_ranges.size() < ColorSpace::e_max_components; i += 2)
        m_color_ranges.push_back({numbers[i], numbers[i + 1]});
}

bool MeshReader::Has(size_t point_count, size_t color_count) const {
    return HasBits(point_count * 2 * m_coordinate_bits + color_count * m_color_ranges.size() * m_component_bits);
}

uint32_t MeshReader::ReadBits(int width) {
    m_position += width;
    return Common::ExtractBits(m_data.data(), m_position - width, width);
}

double MeshReader::ReadValue(int width, const Range& range) {
    return range.low + ReadBits(width) * (range.high - range.low) / ((uint64_t{1} << width) - 1);
}

Point MeshReader::ReadPoint() {
    return {ReadValue(m_coordinate_bits, m_x_range), ReadValue(m_coordinate_bits, m_y_range)};
}

void MeshReader::ReadColor(std::vector<float>& colors) {
    if (m_is_parametric) {
        colors.push_back(static_cast<float>(ReadValue(m_component_bits, {0, 1})));
        return;
    }
    double values[ColorSpace::e_max_components] = {};
    for (size_t i = 0; i < m_color_ranges.size(); ++i)
        values[i] = ReadValue(m_component_bits, m_color_ranges[i]);

    if (m_is_indexed) {
        const int index = std::clamp(Common::SaturateCast<int>(values[0]), 0, m_color_space.GetHighVal());
        m_color_space.Impl().GetBaseColor(index, m_color);
    }
    const double* const color = m_is_indexed ? m_color.Data() : values;
    for (int i = 0; i < m_component_num; ++i)
        colors.push_back(FitsFloat(color[i]) ? static_cast<float>(color[i]) : 0);
}

}  // namespace vnx::PDF::Shd
