#pragma once

#include <string_view>
#include <vector>

#include "PDF/Text/Layout/LayoutBuilder.h"

namespace vnx::PDF {

/// Hands runs of a page that is read from the right on to the layout, whose boxes must be mirrored. Vowel signs and
/// other marks are drawn by themselves there, each before its letter or behind it: they become glyphs of its run, so
/// that nothing parts the two.
class MarkedLetters {
public:
    struct Piece {
        TRun* run;
        int orientation;
        double pos_adjustment;
    };

    MarkedLetters(BlockArena& arena, LayoutBuilder& layout) : m_arena(arena), m_layout(layout) {}

    void AddRun(const Piece& piece);
    /// Runs that together read as `text`.
    void AddSpan(std::vector<Piece> pieces, std::u16string_view text);
    /// Hands on what was held back.
    void Flush();

private:
    void TakeMarks(TRun* next);

    BlockArena& m_arena;
    LayoutBuilder& m_layout;
    std::vector<Piece> m_marks;  // that were drawn last, each without a letter so far
    TRun* mp_letters = nullptr;  // the run before them
};

/// Whether it is a mark of a script that is read from the right.
bool IsMarkFromTheRight(char16_t unit);

}  // namespace vnx::PDF
