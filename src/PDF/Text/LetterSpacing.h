#pragma once

#include <algorithm>
#include <cstddef>

namespace vnx::PDF {

/// The gaps between the letters of a line that are placed one by one. Browsers space letters out like that: such gaps,
/// all much the same, part no words. Where the line has no blanks of its own, wider ones may.
class LetterSpacing {
public:
    explicit LetterSpacing(bool line_has_blanks) : m_widest(line_has_blanks ? 0.6 : 0.22), m_least(m_widest) {}

    /// In ems. False for one that is too wide.
    bool Add(double gap) {
        if (!(gap < m_widest))
            return false;
        ++m_count;
        m_least = std::min(m_least, gap);
        m_most = std::max(m_most, gap);
        return true;
    }
    /// The widest of the gaps; 0 when they aren't alike.
    double Get() const {
        constexpr double e_most_kerning = 0.12;
        return m_count >= 3 && m_least >= 0.05 && m_most - m_least <= e_most_kerning ? m_most : 0;
    }

private:
    double m_widest, m_least, m_most = 0;
    size_t m_count = 0;
};

}  // namespace vnx::PDF
