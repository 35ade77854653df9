#pragma once

#include <string_view>
#include <vector>

#include "PDF/Text/Layout/LayoutBuilder.h"
#include "PDF/Text/LetterColumn.h"

namespace vnx::PDF {

/// Hands runs on to the layout. Browsers set the vertical text of East Asia letter by letter, each upright below the
/// one before: such letters are turned into runs that go down the page.
class StackedLetters {
public:
    explicit StackedLetters(LayoutBuilder& layout) : m_layout(layout) {}

    /// `text` is what the run reads as.
    void AddRun(TRun* run, std::u16string_view text, int orientation, double pos_adjustment);
    /// Hands on what was held back.
    void Flush();

private:
    struct Letter {
        TRun* run;
        int orientation;
        double pos_adjustment;
    };

    LayoutBuilder& m_layout;
    LetterColumn m_column;
    std::vector<Letter> m_letters;  // of the column
};

}  // namespace vnx::PDF
