#include "PDF/Text/Layout/StackedLetters.h"

#include <utility>

#include "PDF/Text/Characters.h"
#include "PDF/Text/TextState.h"

namespace vnx::PDF {
namespace {

constexpr Point e_down{0, -1};

UprightText Describe(const TRun& run, std::u16string_view text) {
    const bool is_ideograph = run.glyphs.size() == 1 && text.size() == 1 && IsIdeographic(text[0]);
    return {run.box, run.baseline, run.size, run.glyphs.size(), is_ideograph};
}

void TurnDown(TRun& letter) {
    const CommonRect square = Describe(letter, {}).GetSquare();
    letter.box = {-square.y2, square.x1, -square.y1, square.x2};
    letter.start = letter.box.x1;
    letter.end = letter.box.x2;
    letter.em_width = 0;
    letter.baseline = (square.x1 + square.x2) / 2;
    letter.is_upright = false;
    letter.is_vertical = true;
}

}  // namespace

void StackedLetters::AddRun(TRun* run, std::u16string_view text, int orientation, double pos_adjustment) {
    const UprightText letter = Describe(*run, text);
    const bool is_upright = run->is_upright && run->size > 0;
    bool is_stacked = is_upright && !m_letters.empty() && m_column.Add(letter);
    if (!is_stacked) {
        Flush();
        // Other text is laid out at once: the end of its span may change it.
        is_stacked = is_upright && (letter.is_ideograph || m_column.FollowsVertical()) && m_column.Add(letter);
    }
    if (is_stacked) {
        m_letters.push_back({run, orientation, pos_adjustment});
        return;
    }
    m_column.Skip(orientation == GetOrientation(e_down));
    m_layout.AddRun(run, orientation, pos_adjustment);
}

void StackedLetters::Flush() {
    if (m_letters.empty())
        return;
    const bool is_vertical = m_column.End();
    for (const auto& [run, orientation, pos_adjustment] : std::exchange(m_letters, {})) {
        if (is_vertical)
            TurnDown(*run);
        m_layout.AddRun(run, is_vertical ? GetOrientation(e_down) : orientation, pos_adjustment);
    }
}

}  // namespace vnx::PDF
