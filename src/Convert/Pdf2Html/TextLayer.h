#pragma once

#include <optional>
#include <string_view>

#include "Markup/FontCollector.h"
#include "Markup/XmlWriter.h"

namespace vnx::pdf2html {

/// Writes the text of one page, each run where the page has it. Lengths are in 64ths of a point, since browsers round
/// some of them to whole pixels; the element around the text scales it back.
class TextLayer {
public:
    static constexpr double e_units = 64;

    struct Settings {
        Common::Matrix2D to_display;  ///< from the page to what is shown of it
        CommonRect visible_box;       ///< in the page's own space
        bool joins_runs = false;      ///< those that follow each other on a line become one element
        bool is_transparent = false;  ///< the picture behind shows the text already
    };

    TextLayer(ResourceTracker& resources, FontCollector& fonts, XmlWriter& out, const Settings& settings)
        : m_resources(resources), m_fonts(fonts), m_out(out), m_settings(settings) {}

    void WriteText(const PDF::Element& text);
    /// What follows begins an element of its own.
    void EndTextObject();
    void EndLine();

private:
    /// Characters of one web font. Lengths are in ems: those across the line count upward.
    struct Run {
        const pdf2xps::XPSFont* font = nullptr;
        std::string markup;
        bool is_visible = false;
        bool has_inner_blank = false;
        bool ends_with_blank = false;
        bool is_plain = true;  ///< written to the right, with letters that don't change beside others
        Point start, end;
    };
    /// How all runs of a text element are shown.
    struct Style {
        Common::Matrix2D to_layer;   ///< from ems, without a shift
        Common::Matrix2D transform;  ///< what is left when the font size is taken out, as CSS counts
        double font_size = 0;        ///< what the browser is told
        double magnification = 1;    ///< of what it shows: browsers have a largest size
        double letter_spacing = 0, word_spacing = 0;
        std::string paint;

        bool operator==(const Style&) const = default;
    };
    /// The element that is still open, and the last run in it.
    struct Line {
        Style style;
        const pdf2xps::XPSFont* font;
        Point start, end;  ///< in the layer
        size_t open_elements;
        bool ends_with_blank, is_plain;
        bool is_complete = false;
    };

    bool IsShown(const PDF::Element& text) const;
    std::optional<Style> GetStyle(const PDF::Element& text, const Common::Matrix2D& to_layer) const;
    std::string GetPaint(const PDF::Element& text, double scale) const;
    void AddCharacter(const PDF::CharData& character, const pdf2xps::XPSFont::CharRecord& record, Run& run) const;
    void WriteRun(const Run& run, const Style& style, const Common::Matrix2D& to_layer);
    void SeparateFrom(const Run& run, const Common::Matrix2D& to_layer);
    void Separate(std::string_view blank);
    bool ContinueLine(const Run& run, const Style& style, const Common::Matrix2D& to_layer);
    void StartRun(const Run& run, const Style& style, const Common::Matrix2D& to_layer);

    ResourceTracker& m_resources;
    FontCollector& m_fonts;
    XmlWriter& m_out;
    const Settings m_settings;
    std::optional<Line> m_line;
};

}  // namespace vnx::pdf2html
