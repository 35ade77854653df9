#pragma once

#include <string>
#include <vector>

#include "PDF/Shading/MeshShading.h"

namespace vnx::PDF::Shd {

/// Reads the flags, points and colours in the stream of a shading of type 4 to 7.
class MeshReader {
public:
    explicit MeshReader(const MeshShading& shading);

    /// Of the colours that are read: see `GouraudMesh::colors`.
    int GetComponentNum() const { return m_component_num; }

    /// Ask before reading: what follows the last whole record is often just a line end.
    bool HasFlag() const { return HasBits(m_flag_bits); }
    bool Has(size_t point_count, size_t color_count) const;

    /// 0 in a lattice, which has no flags.
    uint32_t ReadFlag() { return m_flag_bits ? ReadBits(m_flag_bits) : 0; }
    Point ReadPoint();
    /// Appends GetComponentNum() values.
    void ReadColor(std::vector<float>& colors);
    void EndRecord() { m_position = (m_position + 7) / 8 * 8; }

    /// "type 6 shading", for messages.
    std::string Describe() const { return "type " + std::to_string(m_shading_type) + " shading"; }

private:
    struct Range {
        double low, high;
    };

    void ReadDecode(const SDF::Obj& decode);
    bool HasBits(size_t count) const { return m_position + count <= m_data.size() * 8; }
    uint32_t ReadBits(int width);
    double ReadValue(int width, const Range& range);

    int m_shading_type;
    ColorSpace m_color_space;
    bool m_is_indexed, m_is_parametric;
    int m_component_num;
    int m_coordinate_bits, m_component_bits, m_flag_bits = 0;
    Range m_x_range, m_y_range;
    std::vector<Range> m_color_ranges;

    std::vector<uint8_t> m_data;
    size_t m_position = 0;  // in bits
    ColorPt m_color;
};

}  // namespace vnx::PDF::Shd
