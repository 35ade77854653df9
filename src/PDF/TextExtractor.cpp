/*
 * Reads a page into a store and hands out lines, words and styles as pointers into it. `Begin`
 * empties or replaces the store, lets a builder read the page, and has it write the layout there.
 * The handles check their record before they use it, and find their neighbours by position, since
 * the records of a page lie in one array. They hold no share in the store, so they depend on it
 * staying alive and unchanged.
 */
#include "PDF/TextExtractor.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Common/Exception.h"
#include "PDF/Font/Font.h"
#include "PDF/Font/FontName.h"
#include "PDF/OCG/Context.h"
#include "PDF/Text/TextExtractorImpl.h"
#include "PDF/Text/TextPageBuilder.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

using Style = TextExtractor::Style;
using Word = TextExtractor::Word;
using Line = TextExtractor::Line;

/// The most frequent of `get(0)` to `get(count - 1)`; of several, the first met.
template <class Get>
Style FindDominantStyle(int count, Get get) {
    // The votes stay in the order in which styles were met, and `max_element` returns the first of
    // equals: A, B, B, A gives two votes each, and A wins. Styles are compared by address, not by
    // content.
    std::vector<std::pair<Style, int>> votes;
    for (int i = 0; i < count; ++i) {
        const Style style = get(i);
        const auto vote = std::ranges::find(votes, style, &std::pair<Style, int>::first);
        if (vote == votes.end())
            votes.emplace_back(style, 1);
        else
            ++vote->second;
    }
    return votes.empty() ? Style() : std::ranges::max_element(votes, {}, &std::pair<Style, int>::second)->first;
}

}  // namespace

TextExtractor::TextExtractor() = default;

TextExtractor::~TextExtractor() = default;

void TextExtractor::Begin(const Page& page, const CommonRect* clip, uint32_t flags, const Common::CancelFlag* cancel) {
    // The count is 0 on the first call and above 1 when someone kept the result of `GetStore`.
    // Both get a new store, so kept text isn't overwritten; a store held here alone is used again.
    if (mp_store.use_count() != 1)
        mp_store = std::make_shared<TextExtractorImpl>();
    // Comes before the page is checked, so that an invalid page leaves no text of the previous one
    // behind.
    mp_store->Reset(flags);
    m_page = page.IsValid() ? page : Page();
    if (!m_page.IsValid())
        return;
    Common::TranslateExceptions([&] {
        TextPageBuilder builder(flags, m_is_right_to_left, cancel);
        // The builder collects the page on its own, and the store is touched only by
        // `WriteLayout`. If reading throws, the store is still as empty as `Reset` left it.
        builder.ReadPage(page, clip, m_scope, mp_layers.get());
        builder.WriteLayout(*mp_store);
    });
}

void TextExtractor::SetScope(Scope scope, const OCG::Context* layers) {
    m_scope = scope;
    // A copy, so the caller's context may change or go away before the next `Begin`.
    mp_layers = layers ? std::make_shared<const OCG::Context>(*layers) : nullptr;
}

Common::Matrix2D TextExtractor::GetMirror() const { return mp_store ? mp_store->GetMirror() : Common::Matrix2D(); }

int TextExtractor::GetNumLines() const {
    // Throws before the first `Begin`, unlike `GetWordCount`, which answers 0.
    VNX_CHECK(mp_store, "Line data is out of range: no page was read");
    return static_cast<int>(mp_store->GetLines().size());
}

int TextExtractor::GetWordCount() const { return mp_store ? static_cast<int>(mp_store->GetWords().size()) : 0; }

Line TextExtractor::GetFirstLine() const {
    return mp_store && !mp_store->GetText().empty() ? Line(*mp_store, 0) : Line();
}

// Line

Line::Line(const TextExtractorImpl& store, size_t index) {
    // Past the last line both pointers stay null, which is how a loop over `GetNextLine` ends.
    if (index < store.GetLines().size()) {
        mp_store = &store;
        mp_line = &store.GetLines()[index];
    }
}

const TextLineRecord& Line::Record() const {
    VNX_CHECK(mp_line, "Line is empty");
    return *mp_line;
}

// Numbers count from 1 and indices from 0, so a line's number is the index of the next: the line
// at index 0 has number 1 and leads to index 1.
Line Line::GetNextLine() const { return IsValid() ? Line(*mp_store, GetCurrentNum()) : Line(); }

int Line::GetCurrentNum() const { return IsValid() ? static_cast<int>(mp_line - mp_store->GetLines().data()) + 1 : 0; }

int Line::GetFlowID() const { return Record().flow; }

int Line::GetParagraphID() const { return Record().paragraph; }

int Line::GetNumWords() const { return Record().word_count; }

Word Line::GetWord(int index) const {
    index = std::max(index, 0);
    // `GetNumWords` throws for an empty line before the null pointers are used.
    return index < GetNumWords() ? Word(*mp_store, *mp_line, mp_store->GetWords(*mp_line)[index]) : Word();
}

bool Line::EndsWithHyphen() const { return Record().ends_with_hyphen; }

bool Line::IsSimpleLine() const { return Record().is_simple; }

CommonRect Line::GetBBox() const { return GetQuadBBox(Record().quad); }

TextQuad Line::GetQuad() const { return Record().quad; }

double Line::GetDirection() const {
    if (GetNumWords() == 0)
        return 0;
    const Word last_word = GetWord(GetNumWords() - 1);
    const Point first = GetQuadCenter(GetFirstWord().GetGlyphQuad(0));
    const Point last = GetQuadCenter(last_word.GetGlyphQuad(last_word.GetNumGlyphs() - 1));
    // Centres this close give no reliable angle, as on a line with a single glyph.
    if (std::abs(last.x - first.x) < 0.01 && std::abs(last.y - first.y) < 0.01)
        return 0;
    // `atan2` gives -180 to 180 degrees. Adding 360 and taking the remainder makes -90 into 270
    // and leaves 90 at 90.
    return std::fmod(std::atan2(last.y - first.y, last.x - first.x) * 180 / std::numbers::pi + 360, 360);
}

Style Line::GetStyle() const {
    // Each word has one vote, whatever its length: one long word in A and two short ones in B give
    // B.
    return FindDominantStyle(GetNumWords(), [&](int i) { return GetWord(i).GetStyle(); });
}

// Word

const TextWordRecord& Word::Record() const {
    VNX_CHECK(mp_word, "Word is empty");
    return *mp_word;
}

Word Word::GetNextWord() const {
    // The words of a line lie side by side, so the next is one record on. The number counts from
    // 1: word 2 of 3 has a successor, word 3 has none.
    return IsValid() && GetCurrentNum() < mp_line->word_count ? Word(*mp_store, *mp_line, mp_word[1]) : Word();
}

int Word::GetCurrentNum() const {
    return IsValid() ? static_cast<int>(mp_word - mp_store->GetWords(*mp_line).data()) + 1 : 0;
}

UString Word::GetString() const {
    const TextWordRecord& word = Record();
    return UString(mp_store->GetText().substr(word.first_char, word.char_count));
}

int Word::GetStringLen() const { return Record().char_count; }

int Word::GetCharIndex() const { return Record().first_char; }

int Word::GetNumGlyphs() const { return Record().glyph_count; }

CommonRect Word::GetBBox() const { return GetQuadBBox(GetQuad()); }

TextQuad Word::GetQuad() const {
    const TextWordRecord& word = Record();
    return mp_store->GetGlyphsQuad(*mp_line, word.first_glyph, word.glyph_count);
}

TextQuad Word::GetGlyphQuad(int glyph_index) const {
    VNX_CHECK(glyph_index >= 0 && glyph_index < GetNumGlyphs(), "Glyph index is out of range");
    return mp_store->GetGlyphsQuad(*mp_line, mp_word->first_glyph + glyph_index, 1);
}

size_t Word::GetPageIndex(int char_index) const {
    VNX_CHECK(char_index >= 0 && char_index < GetStringLen(), "Character index is out of range");
    // From a place in the word to one in the page's text: character 3 of a word that starts at 120
    // is 123. Styles and source offsets are looked up by this index.
    return mp_word->first_char + char_index;
}

Style Word::GetStyle() const {
    return FindDominantStyle(GetStringLen(), [&](int i) { return GetCharStyle(i); });
}

Style Word::GetCharStyle(int char_index) const {
    // Taken first because it throws for an empty word or a bad index, before `mp_store` is used.
    const size_t index = GetPageIndex(char_index);
    return Style(mp_store->GetStyleAt(index));
}

int Word::GetSourceOffset(int char_index) const {
    const size_t index = GetPageIndex(char_index);
    return mp_store->GetSourceOffsets()[index];
}

// Style

const TextStyle& Style::Record() const {
    VNX_CHECK(mp_style, "Style is empty");
    return *mp_style;
}

SDF::Obj* Style::GetFont() const { return Record().font; }

UString Style::GetFontName() const {
    const Font font(GetFont());
    const std::string_view name = Fnt::WithoutSubsetTag(font.GetName());
    // "ABCDEF+Arial,Bold" becomes "Arial". Without a comma, `find` returns `npos` and `substr`
    // keeps the whole name.
    return {name.substr(0, name.find(',')), UString::e_bytes};
}

double Style::GetFontSize() const { return Record().size; }

int Style::GetWeight() const {
    const Font font(GetFont());
    const std::string_view name = font.GetName();
    // Without a comma, `npos` is cut down to the name's length, as `substr` throws for a start
    // beyond the end. "Arial,Bold" gives ",Bold", and "Arial" gives nothing.
    const std::string_view suffix = name.substr(std::min(name.find(','), name.size()));
    const int named_weight = suffix == ",Bold" || suffix == ",BoldItalic" ? 700 : 400;
    return font.GetDescriptor() ? font.GetDescriptor()->FindInt("FontWeight", named_weight) : named_weight;
}

bool Style::IsItalic() const { return Font(GetFont()).IsItalic(); }

bool Style::IsSerif() const { return Font(GetFont()).IsSerif(); }

void Style::GetColor(std::span<uint8_t, 3> rgb) const { std::ranges::copy(Record().rgb, rgb.begin()); }

}  // namespace vnx::PDF
