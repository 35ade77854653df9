/*
 * Places an element region by region and turns what it draws into a short string, so that a test
 * can state a whole layout in one line. Place asks the element for content until nothing is left
 * over, sends each finished block to a PageText and joins the results. PageText adds up the
 * relative moves and converts the pen into columns and lines of a monospaced font. It can also
 * receive whole pages from a document, in which case BeginPage sets the separators.
 */
#pragma once

#include <gtest/gtest.h>

#include "Layout/PageDescription.h"
#include "Layout/Text/MutableParagraph.h"
#include "Layout/Text/SimpleParagraph.h"

namespace vnx::Layout {

constexpr int32_t e_char_width = 241;  // of DejaVu Sans Mono at 10 points
constexpr int32_t e_line_height = 400;

/// "2,1 text" begins two characters behind the start of the second line.
struct PageText : iContentHandler {
    void BeginPage(int32_t, int32_t) override {
        m_shown += m_has_page ? "/" : "";
        m_has_page = true;
        m_pen = {};
        m_first_line.reset();
    }
    void Move(IntVec2 by) override { m_pen += by; }
    void DrawLine(IntVec2 by) override {
        m_pen += by;
        ++m_num_rules;
    }
    void SetRunText(std::string_view text) override { m_text = text; }
    void ShowGlyphs(std::span<const ShapedGlyph> glyphs) override {
        ASSERT_FALSE(glyphs.empty());
        // A "|" parts pieces of text, not lines: two pieces on one line have the same line number.
        const char* separator = m_first_line ? "|" : "";
        if (!m_first_line)
            m_first_line = m_pen.y;
        // Lines count from the first text shown, not from the top of the region, so empty space
        // above it doesn't appear in the result.
        const int line = (m_pen.y - *m_first_line) / e_line_height;
        m_shown += separator + std::to_string(m_pen.x / e_char_width) + ',' + std::to_string(line) + ' ' + m_text;
    }

    IntVec2 m_pen;
    std::optional<int32_t> m_first_line;
    bool m_has_page = false;
    int m_num_rules = 0;
    std::string m_text;
    std::string m_shown;
};

/// A region holds 4 lines of 10 characters.
struct PlacementTest : testing::Test {
    PlacementTest() {
        m_style.SetFontFace("DejaVu Sans Mono").SetPointSize(10);
        m_style.SetLineHeightExact(10);
    }

    /// All regions, with a "/" between them.
    std::string Place(iContentElement& element) {
        PageText page;
        const PaginationDescription pages;
        PaginationContextCore core(m_document, pages, page);
        PaginationCtx ctx(core);
        ctx.m_available.extent[eRightDir] = 10 * e_char_width;
        ctx.m_available.extent[eDownDir] = 4 * e_line_height;
        std::string regions;
        for (iMutableElement* next = element.AsMutable(ctx); next;) {
            ResultBox result;
            result.NewRootBlock();
            next->PlaceContent(ctx, result);
            // A rest without any progress would come back forever, so the loop gives up and leaves
            // "stuck" in the string.
            if (next = result.m_overstack_next; next && result.HasFlag(ResultBox::e_no_progress))
                return regions + "stuck";
            m_shape = result.Shape();
            result.FinalizeContent();
            // The log starts afresh for each region, but the pen and the number of rules carry on.
            // The pen must therefore have returned to its origin by itself, which is checked
            // below.
            page.m_shown.clear();
            page.m_first_line.reset();
            result.Block().SendTo(page);
            EXPECT_EQ(page.m_pen, IntVec2());
            regions += page.m_shown + (next ? "/" : "");
        }
        m_num_rules = page.m_num_rules;
        return regions;
    }
    std::string Place(std::string text) { return Place(MakeParagraph(std::move(text))); }

    // The paragraph is made through m_document, so the reference stays usable after the call. Set
    // m_style before calling this.
    SimpleParagraph& MakeParagraph(std::string text) {
        auto& paragraph = m_document.Make<SimpleParagraph>(m_document, m_style);
        paragraph.AddTextRun(std::move(text));
        return paragraph;
    }

    ResourceProvider m_document;
    SimpleParagraphStyle m_style;
    DirExtents m_shape;  // of the last region
    int m_num_rules = 0;
};

}  // namespace vnx::Layout
