#include "PDF/Text/Layout/StackedLetters.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <utility>

#include "PDF/Text/Characters.h"
#include "PDF/Text/LetterSquare.h"
#include "PDF/Text/TextState.h"

namespace vnx::PDF {
namespace {

constexpr Point e_down{0, -1};

CommonRect GetSquare(const TRun& letter) { return GetLetterSquare(letter.box, letter.baseline, letter.size); }

bool IsLetter(const TRun& run, std::u16string_view text) {
    return run.is_upright && run.size > 0 && run.glyphs.size() == 1 && text.size() == 1 && IsIdeographic(text[0]);
}

/// Dates have theirs set across the column.
bool IsShortNumber(const TRun& run) {
    return run.is_upright && run.glyphs.size() <= 4 && run.box.Width() < 1.1 * run.size &&
           std::ranges::all_of(run.glyphs, [](const TextGlyph& glyph) { return u_isdigit(glyph.unit); });
}

void TurnDown(TRun& letter) {
    const CommonRect square = GetSquare(letter);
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
    const bool is_letter = IsLetter(*run, text);
    const bool is_number = !is_letter && (m_is_vertical || !m_letters.empty()) && IsShortNumber(*run);
    const bool may_be_stacked = is_letter || is_number;
    if (!m_letters.empty() && !(may_be_stacked && StandsBelow(GetSquare(*run), GetSquare(*m_letters.back().run))))
        Flush();
    if (may_be_stacked) {
        m_letters.push_back({run, orientation, pos_adjustment, is_number});
        return;
    }
    m_is_vertical &= orientation == GetOrientation(e_down);  // Latin words lie on their side
    m_layout.AddRun(run, orientation, pos_adjustment);
}

void StackedLetters::Flush() {
    const auto letter_count = static_cast<size_t>(std::ranges::count(m_letters, false, &Letter::is_number));
    m_is_vertical = letter_count >= (m_is_vertical ? 1 : e_least_stacked_letters);
    for (const auto& [run, orientation, pos_adjustment, is_number] : std::exchange(m_letters, {})) {
        if (m_is_vertical)
            TurnDown(*run);
        m_layout.AddRun(run, m_is_vertical ? GetOrientation(e_down) : orientation, pos_adjustment);
    }
}

}  // namespace vnx::PDF
