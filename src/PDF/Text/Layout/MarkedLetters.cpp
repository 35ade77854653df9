/*
 * Joins marks to the letters near them, even when those letters have already gone to the layout.
 * AddRun holds marks back in m_marks until letters, a blank or Flush make TakeMarks share them out
 * between the new run and mp_letters. AddSpan folds several runs into one, then goes through
 * AddRun as well.
 */
#include "PDF/Text/Layout/MarkedLetters.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "icu/BIDIwrap.h"

namespace vnx::PDF {
namespace {

bool IsBlankRun(const TRun& run) { return run.glyphs.size() == 1 && run.glyphs.front().unit == ' '; }

bool HasOnlyMarks(const TRun& run) { return std::ranges::all_of(run.glyphs, IsMarkFromTheRight, &TextGlyph::unit); }

// At size 10, the gap must be under 3 and the baselines less than 10 apart. Null letters are near
// nothing.
bool IsNear(const TRun& mark, const TRun* letters) {
    return letters && GapX(mark.box, letters->box) < 0.3 * letters->size &&
           std::abs(mark.baseline - letters->baseline) < letters->size;
}

/// Where a mark goes among the glyphs of the run, which stand as they are painted: left of the letter that it is over,
/// and of the marks which that already has.
size_t FindPlace(const TRun& letters, double mark_left) {
    const auto& glyphs = letters.glyphs;
    // Needs at least one glyph, or the index wraps round. With glyphs at 0, 10 and 20, a mark at
    // 12 gets index 1, before the one at 10.
    size_t place = glyphs.size() - 1;
    while (place > 0 && glyphs[place].left > mark_left)
        --place;
    while (place > 0 && (glyphs[place - 1].source_offset == glyphs[place].source_offset ||
                         IsMarkFromTheRight(glyphs[place - 1].unit)))
        --place;
    return place;
}

}  // namespace

bool IsMarkFromTheRight(char16_t unit) { return ICU::IsRightToLeft(unit) && ICU::IsMark(unit); }

void MarkedLetters::AddRun(const Piece& piece) {
    // The bar that stretches Arabic words mostly means nothing but its code.
    const bool is_bar = std::ranges::all_of(piece.run->glyphs, [](const TextGlyph& glyph) { return glyph.unit < ' '; });
    if (is_bar && mp_letters && ICU::IsRightToLeft(mp_letters->glyphs.back().unit)) {
        // Neither m_marks nor mp_letters changes here, so marks after the bar still find the
        // letters before it.
        m_arena.SetText(*piece.run, {});
        m_layout.AddRun(piece.run, piece.orientation, piece.pos_adjustment);
        return;
    }
    if (HasOnlyMarks(*piece.run)) {
        m_marks.push_back(piece);
        return;
    }
    const bool is_blank = IsBlankRun(*piece.run);
    // Comes before mp_letters moves on, since marks may belong to either run. A blank clears
    // mp_letters, so that later marks can't reach back over it.
    TakeMarks(is_blank ? nullptr : piece.run);
    mp_letters = is_blank ? nullptr : piece.run;
    m_layout.AddRun(piece.run, piece.orientation, piece.pos_adjustment);
}

void MarkedLetters::AddSpan(std::vector<Piece> pieces, std::u16string_view text) {
    const auto blanks = std::ranges::stable_partition(pieces, [](const Piece& p) { return !IsBlankRun(*p.run); });
    const std::span<const Piece> letters(pieces.begin(), blanks.begin());
    if (!letters.empty()) {
        const auto first = std::ranges::find_if_not(letters, [](const Piece& p) { return HasOnlyMarks(*p.run); });
        const Piece& whole = first != letters.end() ? *first : letters.front();
        TRun& run = *whole.run;
        // The box grows with each piece: at size 10, from an end at 10, a piece from 12 to 20 is
        // near, and then so is one from 22. Only `whole` is handed on, with the text of all.
        for (const Piece& piece : letters) {
            if (HasOnlyMarks(*piece.run) || !IsNear(*piece.run, &run))
                continue;
            run.CoverAlongLine(*piece.run);
            run.box = UniteBoxes(run.box, piece.run->box);
        }
        m_arena.SetText(run, text);
        AddRun(whole);
    }
    for (const Piece& blank : blanks)
        AddRun(blank);
}

/// Such text is mostly painted from its end, a mark before its letter. Where the letters are painted as they are read,
/// marks come behind them.
void MarkedLetters::TakeMarks(TRun* next) {
    size_t taken = 0;  // by the next run
    for (const Piece& mark : std::exchange(m_marks, {})) {
        const bool is_near_next = next && IsNear(*mark.run, next), is_near_last = IsNear(*mark.run, mp_letters);
        // If both are near and the last run ends at 100, a next run ending at 90 takes the mark,
        // but one ending at 110 leaves it to the last.
        const bool is_of_next = is_near_next && !(is_near_last && next->box.x2 > mp_letters->box.x2);
        if (!is_near_next && !is_near_last) {
            m_layout.AddRun(mark.run, mark.orientation, mark.pos_adjustment);
            continue;
        }
        TRun& letters = is_of_next ? *next : *mp_letters;
        std::vector<TextGlyph> glyphs(mark.run->glyphs.begin(), mark.run->glyphs.end());
        for (TextGlyph& glyph : glyphs) {
            const CommonRect box = letters.MeasureFrom(*mark.run, glyph.GetBox());
            glyph = {static_cast<float>(box.x1),
                     static_cast<float>(box.y1),
                     static_cast<float>(box.x2),
                     static_cast<float>(box.y2),
                     letters.glyphs.front().origin_y,
                     glyph.source_offset,
                     glyph.unit,
                     false};
        }
        // Marks of the next run go before its letters in the order drawn, hence the count.
        m_arena.InsertGlyphs(letters, is_of_next ? taken : FindPlace(letters, glyphs.front().left), glyphs);
        taken += is_of_next * glyphs.size();
    }
}

// Must follow the last run, or marks still held never reach the layout.
void MarkedLetters::Flush() {
    TakeMarks(nullptr);
    mp_letters = nullptr;
}

}  // namespace vnx::PDF
