#include "DLA/Regions/ImageOrientation.h"

#include <cmath>

namespace vnx::DLA {

ImageOrientation::ImageOrientation(const Common::Matrix2D& m) {
    swaps_axes = std::abs(m.m_b) + std::abs(m.m_c) > std::abs(m.m_a) + std::abs(m.m_d);
    // The first row is the top one, so upright columns that become rows run to the left.
    mirrors_x = swaps_axes ? m.m_c > 0 : m.m_a < 0;
    mirrors_y = swaps_axes ? m.m_b > 0 : m.m_d < 0;
}

}  // namespace vnx::DLA
