#include "Common/ColorPt.h"

#include <algorithm>

namespace vnx::PDF {

bool ColorPt::operator==(const ColorPt& other) const {
    return m_many.empty() == other.m_many.empty() && std::ranges::equal(Values(), other.Values());
}

void ColorPt::Resize(int count) {
    count = std::max(count, 0);
    if (static_cast<size_t>(count) > m_many.size())
        m_many.assign(count, 0);
    else if (count > m_many_count)
        std::fill(m_many.begin() + m_many_count, m_many.begin() + count, 0);
    m_many_count = count;
}

}  // namespace vnx::PDF
