#include "PDF/Text/LetterColumn.h"

#include <cmath>
#include <utility>

#include "Common/Boxes.h"

namespace vnx::PDF {
namespace {

/// So many letters below each other are a column of text, and no list of short lines.
constexpr size_t e_least_letters = 4;

bool HaveOneSize(const UprightText& a, const UprightText& b) { return std::abs(a.size - b.size) < 0.01 * b.size; }

/// Whether a text stands right below another. Lines are farther apart.
bool StandsBelow(const UprightText& text, const UprightText& above) {
    const CommonRect square = text.GetSquare(), other = above.GetSquare();
    const double step = (other.y1 - square.y1) / above.size;
    // The first digit of a number is far from the middle.
    return HaveOneSize(text, above) && std::abs(square.x1 - other.x1) < 0.4 * above.size && step > 0.8 && step < 1.2;
}

bool StandsBeside(const UprightText& text, const UprightText& before) {
    return HaveOneSize(text, before) && std::abs(text.baseline - before.baseline) < 0.1 * before.size &&
           std::abs(text.cell.x1 - before.cell.x2) < 0.5 * before.size;
}

}  // namespace

CommonRect UprightText::GetSquare() const {
    constexpr double e_depth = 0.12;  // below the baseline
    const double center = (cell.x1 + cell.x2) / 2, bottom = baseline - e_depth * size;
    return {center - size / 2, bottom, center + size / 2, bottom + size};
}

bool UprightText::FitsSquare() const {
    constexpr double e_max_width = 1.15;  // browsers squeeze "250" into 1.1
    return is_ideograph || (letter_count <= 4 && cell.Width() < e_max_width * size);
}

bool LetterColumn::Add(const UprightText& text) {
    UprightText row = text;
    const bool goes_on = m_row_count > 0 && StandsBeside(text, m_row);
    if (goes_on) {
        row.cell = UniteBoxes(m_row.cell, text.cell);
        row.letter_count += m_row.letter_count;
        row.is_ideograph = false;
    }
    if (!row.FitsSquare()) {
        m_is_vertical &= !goes_on || m_row_count > 1;  // or else a level line begins, letter by letter
        return false;
    }
    if (m_row_count > 0 && !goes_on && !StandsBelow(text, m_row))
        return false;
    m_row = row;
    m_row_count += !goes_on;
    m_ideograph_count += text.is_ideograph;
    return true;
}

bool LetterColumn::End() {
    m_is_vertical = m_ideograph_count >= (m_is_vertical ? 1 : e_least_letters);
    m_row_count = m_ideograph_count = 0;
    return m_is_vertical;
}

}  // namespace vnx::PDF
