#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Common/CancelFlag.h"
#include "Common/CommonRect.h"
#include "Common/Export.h"
#include "Common/Matrix2D.h"
#include "Common/UString.h"
#include "PDF/Page.h"
#include "PDF/Text/TextQuad.h"

namespace vnx::PDF {

namespace OCG {
class Context;
}
class Annot;
class TextExtractorImpl;
struct TextLineRecord;
struct TextStyle;
struct TextWordRecord;

/// The text of a page, as lines of words in reading order. Hebrew and Arabic words come as they are painted, with their
/// last letter first, unless `SetRightToLeft(true)` was called before `Begin`:
///     extractor.Begin(page);
///     for (auto line = extractor.GetFirstLine(); line.IsValid(); line = line.GetNextLine())
///         for (auto word = line.GetFirstWord(); word.IsValid(); word = word.GetNextWord())
///             ...
///
/// Lines, words and styles are light handles, good until the next `Begin` or the extractor's end. Empty ones throw
/// when asked for anything but `IsValid` and the next one. Geometry is in the page's default user space.
class VNX_API TextExtractor {
public:
    /// Callers store the values of both enumerations: never renumber them.
    enum ProcessingFlags : uint32_t {
        e_none = 0,
        e_no_ligature_exp = 1,     ///< ligature characters stay as they are
        e_no_dup_remove = 2,       ///< text drawn twice at one place comes twice
        e_punct_break = 4,         ///< each punctuation mark is a word of its own
        e_remove_hidden_text = 8,  ///< drops what is clipped away or covered by an opaque image
        e_no_invisible_text = 16,  ///< drops text in the invisible render mode
    };
    enum XMLOutputFlags : uint32_t { e_words_as_elements = 1, e_output_bbox = 2, e_output_style_info = 4 };
    /// Which text of a page is read. A character has the same source offset in all of them.
    enum Scope {
        e_content,     ///< that of the page's content: all layers, within the crop box
        e_displayed,   ///< what a viewer shows: with form fields and other annotations, without layers that are off
        e_everything,  ///< also what nobody sees: beyond the page's boxes, on layers that are off, in hidden comments
    };

    class VNX_API Style {
    public:
        Style() = default;
        explicit Style(const TextStyle* style) : mp_style(style) {}
        bool operator==(const Style&) const = default;
        bool IsValid() const { return mp_style != nullptr; }

        /// The font's dictionary.
        SDF::Obj* GetFont() const;
        /// Without the tag of a subset, and without a style behind a comma.
        UString GetFontName() const;
        /// As it appears on the page.
        double GetFontSize() const;
        /// That of the font's descriptor, or else 700 for a name that ends in ",Bold" or ",BoldItalic", and 400 for all
        /// others: bold ones such as "Helvetica-Bold", too.
        int GetWeight() const;
        bool IsItalic() const;
        bool IsSerif() const;
        void GetColor(std::span<uint8_t, 3> rgb) const;

    private:
        const TextStyle& Record() const;

        const TextStyle* mp_style = nullptr;
    };

    class VNX_API Word {
    public:
        Word() = default;
        Word(const TextExtractorImpl& store, const TextLineRecord& line, const TextWordRecord& word)
            : mp_store(&store), mp_line(&line), mp_word(&word) {}
        bool operator==(const Word&) const = default;
        bool IsValid() const { return mp_word != nullptr; }

        Word GetNextWord() const;
        /// In its line, from 1.
        int GetCurrentNum() const;

        UString GetString() const;
        int GetStringLen() const;
        /// Where the word starts in `GetAsText(false)`.
        int GetCharIndex() const;
        /// Fewer than characters when a ligature was expanded.
        int GetNumGlyphs() const;

        /// On a simple line, words and glyphs are as high as the line.
        CommonRect GetBBox() const;
        TextQuad GetQuad() const;
        TextQuad GetGlyphQuad(int glyph_index) const;

        /// That of most characters.
        Style GetStyle() const;
        Style GetCharStyle(int char_index) const;
        /// Where the character's code starts among all bytes that the page's content shows.
        int GetSourceOffset(int char_index) const;

    private:
        const TextWordRecord& Record() const;
        size_t GetPageIndex(int char_index) const;

        const TextExtractorImpl* mp_store = nullptr;
        const TextLineRecord* mp_line = nullptr;
        const TextWordRecord* mp_word = nullptr;
    };

    class VNX_API Line {
    public:
        Line() = default;
        /// The store's line with that index; empty past the last.
        Line(const TextExtractorImpl& store, size_t index);
        bool operator==(const Line&) const = default;
        bool IsValid() const { return mp_line != nullptr; }

        Line GetNextLine() const;
        /// On its page, from 1.
        int GetCurrentNum() const;
        /// From 1.
        int GetFlowID() const;
        /// From 1; 0 for a line that stands alone.
        int GetParagraphID() const;

        int GetNumWords() const;
        Word GetFirstWord() const { return GetWord(0); }
        /// The first for a negative index, an empty one past the last.
        Word GetWord(int index) const;
        bool EndsWithHyphen() const;

        /// Neither turned nor slanted, so that its box says all.
        bool IsSimpleLine() const;
        CommonRect GetBBox() const;
        TextQuad GetQuad() const;
        /// From the first glyph to the last, in degrees counter-clockwise from 0 to 360; 0 when they coincide.
        double GetDirection() const;
        /// That of most words.
        Style GetStyle() const;

    private:
        const TextLineRecord& Record() const;

        const TextExtractorImpl* mp_store = nullptr;
        const TextLineRecord* mp_line = nullptr;
    };

    TextExtractor();
    TextExtractor(const TextExtractor&) = delete;
    ~TextExtractor();

    /// An invalid page has no text, and what can't be read of a damaged one is left out. `clip` limits the area to the
    /// letters that reach into it: where its edge cuts through a line, the tall ones alone may be left of that.
    /// After a cancel, the text is what was found until then.
    void Begin(const Page& page, const CommonRect* clip = nullptr, uint32_t flags = e_none,
               const Common::CancelFlag* cancel = nullptr);

    /// From the next `Begin` on, lines are read from the right, and all geometry is that of the mirrored page.
    void SetRightToLeft(bool right_to_left) { m_is_right_to_left = right_to_left; }
    bool IsRightToLeft() const { return m_is_right_to_left; }
    /// Maps the geometry of lines and words to the page, and back as well: the identity, unless read from the right.
    Common::Matrix2D GetMirror() const;

    /// From the next `Begin` on. `layers` tells which ones are on; without it, those that are at first.
    void SetScope(Scope scope, const OCG::Context* layers = nullptr);
    /// Either what a viewer shows at first, or the page's content.
    void SetAsDisplayed(bool as_displayed) { SetScope(as_displayed ? e_displayed : e_content); }

    int GetNumLines() const;
    int GetWordCount() const;
    Line GetFirstLine() const;

    /// With `dehyphen`, a word that is split at a line's end is joined on that line.
    UString GetAsText(bool dehyphen = true) const;
    UString GetAsXML(uint32_t xml_output_flags = e_none) const;
    /// A blank follows each word.
    UString GetTextUnderAnnot(const Annot& annot) const;

    /// For the library's own use; null before the first `Begin`. Whoever keeps it keeps the page's text, and the
    /// handles into it, beyond the next `Begin`.
    std::shared_ptr<const TextExtractorImpl> GetStore() const { return mp_store; }

private:
    std::shared_ptr<TextExtractorImpl> mp_store;
    Page m_page;
    bool m_is_right_to_left = false;
    Scope m_scope = e_content;
    std::shared_ptr<const OCG::Context> mp_layers;
};

}  // namespace vnx::PDF
