#pragma once

#include <map>
#include <set>
#include <vector>

#include "PDF/Content/ElementBuilderImpl.h"
#include "PDF/ElementReader.h"
#include "PDF/ElementWriter.h"
#include "PDF/Replace/Placeholders.h"
#include "PDF/Text/TextState.h"

namespace vnx::PDF::Replace {

/// Works on one page: reads it to see what will change, then writes it anew. Both times elements and characters are
/// counted alike, also within forms.
class PageRewriter {
public:
    /// Notes in the replacements how the text in their regions looks.
    PageRewriter(const Page& page, Replacements& replacements);

    /// Does nothing when there is nothing to replace.
    void Rewrite();

private:
    struct Place {
        int element;     ///< how many were read
        int32_t offset;  ///< how many bytes of character codes
    };
    struct Exchange {
        const ImageRect* region;
        double score;
        int element;
    };

    /// The clip is the box around what can be seen.
    void Survey(CommonRect clip);
    void SurveyText(const Element& text, const CommonRect& clip);
    void SurveyImage(const Element& image);
    bool HasTextChanges(const Place& begin, const Place& end) const;
    bool HasChanges(const Place& begin, const Place& end) const;
    void CloseMarks(size_t count_to_keep);
    /// Text that is drawn over itself again changes with the first.
    void FindRepeats();

    void Write(Element& element, ElementWriter& writer);
    void WriteForm(Element& form, ElementWriter& writer);
    void WriteMark(Element& mark, ElementWriter& writer);
    void UpdateMeaning(SDF::Obj& dict) const;
    void UpdateStructure() const;
    void WriteText(Element& text, ElementWriter& writer);
    std::vector<Placeholders::Fate> DecideFates(const Element& text, int32_t start, bool is_cut) const;
    void WriteRun(const Element& text, std::span<const CharData> run, const Placeholders::Fate& fate,
                  ElementWriter& writer);

    /// Marked content, by its element.
    struct Mark {
        Place begin, end;
        SDF::Obj* struct_element;
    };
    struct Glyph {
        std::u16string text;
        Point origin;  ///< on the page
        double size;
        int32_t offset;
    };

    bool IsInRegion(const CharData& c, const TextRect& region) const;

    Page m_page;
    SDF::SDFDoc& m_doc;
    Replacements& m_replacements;
    Placeholders m_placeholders;
    ElementReader m_reader;
    Place m_place{0, 0};
    std::map<int, Place> m_form_ends;  // by the number of the form's element
    std::set<int> m_cut_texts;         // elements with text in a region
    std::map<int, SDF::Obj*> m_new_images;
    std::vector<Exchange> m_exchanges;
    std::vector<Mark> m_marks;
    std::vector<size_t> m_open_marks;
    std::set<int> m_changed_marks;
    std::set<SDF::Obj*> m_changed_elements;  // of the structure
    std::vector<std::pair<const SDF::Obj*, SDF::Obj*>> m_copied_forms;
    std::vector<Glyph> m_glyphs;
    ElementBuilderImpl m_mark;
    TextState m_text_state;
    bool m_is_displaced = false;  // the pen isn't where the old content expects it
};

/// Sets the new text of a region on the page, if its look is known.
void WriteTextRect(const Page& page, const TextRect& region);

}  // namespace vnx::PDF::Replace
