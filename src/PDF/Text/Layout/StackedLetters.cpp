#include "PDF/Text/Layout/StackedLetters.h"

#include <algorithm>
#include <utility>

#include "PDF/Text/Characters.h"
#include "PDF/Text/LetterSquare.h"
#include "PDF/Text/TextState.h"

namespace vnx::PDF {
namespace {

constexpr Point e_down{0, -1};

CommonRect GetSquare(const TRun& letter) { return GetLetterSquare(letter.box, letter.baseline, letter.size); }

bool IsIdeograph(const TRun& run, std::u16string_view text) {
    return run.glyphs.size() == 1 && text.size() == 1 && IsIdeographic(text[0]);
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
    const bool is_ideograph = IsIdeograph(*run, text);
    const bool is_upright_letter = run->is_upright && run->size > 0 &&
                                   (is_ideograph || FitsLetterSquare(run->glyphs.size(), run->box, run->size));
    if (!m_letters.empty() && !(is_upright_letter && StandsBelow(GetSquare(*run), GetSquare(*m_letters.back().run))))
        Flush();
    if (is_upright_letter && (is_ideograph || m_is_vertical || !m_letters.empty())) {
        m_letters.push_back({run, orientation, pos_adjustment, is_ideograph});
        return;
    }
    m_is_vertical &= orientation == GetOrientation(e_down);  // Latin words lie on their side
    m_layout.AddRun(run, orientation, pos_adjustment);
}

void StackedLetters::Flush() {
    const auto ideograph_count = static_cast<size_t>(std::ranges::count(m_letters, true, &Letter::is_ideograph));
    m_is_vertical = ideograph_count >= (m_is_vertical ? 1 : e_least_stacked_letters);
    for (const auto& [run, orientation, pos_adjustment, is_ideograph] : std::exchange(m_letters, {})) {
        if (m_is_vertical)
            TurnDown(*run);
        m_layout.AddRun(run, m_is_vertical ? GetOrientation(e_down) : orientation, pos_adjustment);
    }
}

}  // namespace vnx::PDF
