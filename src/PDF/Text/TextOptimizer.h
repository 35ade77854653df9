#pragma once

#include <cstdint>
#include <vector>

#include "PDF/Content/ElementBuilderImpl.h"

namespace vnx::PDF {

/// Merges the many small runs in which pages draw a line into one text object with as few runs as its spacing allows.
/// That object has the identity as its CTM: its text matrix leads to the page.
class VNX_API TextOptimizer {
public:
    /// False: the element was taken, or dropped because it shows nothing. True: it doesn't go with the line so far;
    /// call `Next` until that gives null, and then offer it again.
    bool AddElement(Element& text);
    /// Ends the line, and hands it out: text begin, runs, text end, null. Each is good until the next call.
    Element* Next();
    /// Forgets the line.
    void Clear() {
        m_characters.clear();
        m_breaks.clear();
    }

private:
    /// Lengths are in ems.
    struct Character {
        size_t first_byte;
        double width;
        double spacing;       ///< the character spacing, and any gap before the next run
        double word_spacing;  ///< of a blank
        bool ends_run;
    };

    Point ToLine(const Element& text, Point point) const;
    bool Matches(Element& text) const;
    void StartRun(const Element& text);
    void AddNextRun(const Element& text);

    void PlanTextElements();
    std::vector<size_t> FindSpacingBreaks() const;
    std::vector<size_t> FindRunBreaks() const;
    void BuildTextBegin();
    void BuildTextElement(size_t first, size_t last);

    // The line
    GStateImpl m_state;  // of its first run
    Common::Matrix2D m_text_to_page;
    Point m_origin;  // the first glyph's, in text space, without the rise
    std::vector<Character> m_characters;
    std::vector<uint8_t> m_bytes;
    double m_run_start = 0;  // of the last run, in ems from the origin
    double m_run_end = 0;

    // Handing it out
    std::vector<size_t> m_breaks;  // the last character of each run; empty until the line is planned
    size_t m_step = 0;             // the text begin is 0, the first run 1
    double m_position = 0;         // where the next run belongs, in ems from the origin
    ElementBuilderImpl m_builder;
};

}  // namespace vnx::PDF
