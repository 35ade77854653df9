#pragma once

#include <cstddef>

#include "Common/CommonRect.h"

namespace vnx::PDF {

/// What is shown at once, neither turned nor slanted.
struct UprightText {
    CommonRect cell;  ///< tells the place along the line
    double baseline, size;
    size_t letter_count;
    bool is_ideograph;

    /// The room of an ideograph: as high as it is wide, whatever of that is ink.
    CommonRect GetSquare() const;
    /// Whether it needs no more, as numbers that stand across a column: "12" in a date.
    bool FitsSquare() const;
};

/// Browsers set the vertical text of East Asia letter by letter, each upright below the one before. Tells such columns
/// from level text, in the order of the content.
class LetterColumn {
public:
    /// Whether the text belongs to the column. After `End`, it may begin one.
    bool Add(const UprightText& text);
    /// Whether what was added is vertical text.
    bool End();
    /// For text that belongs to none. Latin words lie on their side.
    void Skip(bool runs_down) { m_is_vertical &= runs_down; }

    bool FollowsVertical() const { return m_is_vertical; }

private:
    UprightText m_row{};  // the last one: a number may come digit by digit
    size_t m_row_count = 0, m_ideograph_count = 0;
    bool m_is_vertical = false;  // what stands before
};

}  // namespace vnx::PDF
