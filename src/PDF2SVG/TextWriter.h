#pragma once

#include <string>
#include <utility>
#include <vector>

#include "PDF2SVG/FontFiles.h"
#include "PDF2SVG/PaintWriter.h"
#include "PDF2SVG/StyleClasses.h"

namespace vnx::pdf2svg {

/// Writes the text of a page. Runs of one direction and size share a `text` element, which stays open until `Flush`,
/// and those of one style and line a `tspan` in it: many documents place each letter by itself.
class TextWriter {
public:
    TextWriter(PageBody& body, PaintWriter& paints, StyleClasses& classes, FontFiles& fonts,
               const PDF::SVGOutputOptions& options)
        : m_body(body), m_paints(paints), m_classes(classes), m_fonts(fonts), m_options(options) {}

    void WriteRun(PDF::ContentWalker& walker, const PDF::Element& run);
    /// Call it before anything else is written.
    void Flush();
    /// At the end of a text object, which may clip what follows.
    void EndObject();
    /// At the end of a level of content, which may lack that end.
    void EndContent() {
        EndObject();
        Flush();
    }
    /// `write` writes other content, such as a glyph, which may show text itself. What is open goes on behind it.
    template <class Write>
    void WriteInner(Write&& write) {
        const Common::ScopeExit restore(
            [this, open = std::exchange(m_open, std::nullopt), clip = std::exchange(m_clip, {})]() mutable {
                m_open = std::move(open);
                m_clip = std::move(clip);
            });
        write();
    }

private:
    /// How a run lies in a `text` element. That counts in points of the page, since browsers limit the size of fonts,
    /// turns y downward, and takes over the stretch of the characters.
    struct Layout {
        Common::Matrix2D matrix;  ///< to where the run's CTM begins
        double x_factor, y_factor;
        double font_size;
    };
    struct Span {
        std::string classes;
        std::vector<Point> places;  ///< of each UTF-16 unit
        std::u16string text;
        bool has_places = true;
    };

    /// A `text` element that isn't written yet, and where it leads.
    struct OpenText {
        Common::Matrix2D matrix;
        std::string spans = {};
        Span last_span = {};
        Point end = {};  ///< of the last character
        bool is_drawn = false;
        bool has_pattern = false;  ///< which lies in the element's own space
    };

    std::optional<Layout> GetLayout(const PDF::Element& run) const;
    std::string GetPaintClasses(PDF::ContentWalker& walker, const PDF::Element& run, const Common::Matrix2D& matrix);
    void WriteCharacters(PDF::ContentWalker& walker, const PDF::Element& run, const Layout& layout, bool is_drawn);
    std::string MakeTextStyle(const PDF::Element& run, const Layout& layout, const std::string& font_style,
                              bool has_places) const;
    void SeparateWords(Point next, double font_size);
    /// Begins another span unless the open one can go on with this character.
    void PrepareSpan(const std::string& classes, Point place, double font_size, bool has_places);
    void EndSpan();
    static void AppendSpan(const Span& span, std::string& out);
    /// Each with an element of its own, whose matrix places it unless `shares_space`.
    static void AppendCharacters(const Span& span, const Common::Matrix2D& matrix, bool shares_space, std::string& out);

    /// The glyphs of Type 3 fonts are content of their own.
    void DrawGlyphs(PDF::ContentWalker& walker, const PDF::Element& run);
    void DrawGlyph(PDF::ContentWalker& walker, const PDF::CharData& character, const Common::Matrix2D& matrix,
                   const std::string& key);
    void AddToClip(const PDF::Element& run);

    PageBody& m_body;
    PaintWriter& m_paints;
    StyleClasses& m_classes;
    FontFiles& m_fonts;
    const PDF::SVGOutputOptions& m_options;

    std::optional<OpenText> m_open;
    std::string m_clip;  ///< outlines, where the CTM leads
};

}  // namespace vnx::pdf2svg
