#include "Layout/Text/SimpleTextRun.h"

#include <algorithm>

#include "Common/Unicode.h"
#include "Layout/LayoutException.h"
#include "Layout/PaginationContext.h"
#include "Layout/iDescriptionWriter.h"
#include "icu/LineBreaks.h"

namespace vnx::Layout {
namespace {

size_t FindSignal(std::string_view text, size_t offset) {
    return std::min(text.find_first_of("\t\n\f\r", offset), text.size());
}

constexpr bool IsIdeograph(char32_t c) { return c >= 0x2E80 && c <= 0x9FFF; }
constexpr bool IsClosingPunctuation(char32_t c) {
    return std::u32string_view(U"、。〉》」』】〕〗〙〛〞〟").find(c) != std::u32string_view::npos;
}

/// Thai, Lao, Burmese and Khmer are written without blanks between words.
constexpr bool IsSoutheastAsian(char16_t c) {
    return (c >= 0x0E00 && c <= 0x0EFF) || (c >= 0x1000 && c <= 0x109F) || (c >= 0x1780 && c <= 0x17FF);
}

std::vector<size_t> FindHiddenWordStarts(std::string_view text) {
    if (text.find_first_of("\xE0\xE1") == text.npos)  // what the letters of these scripts begin with
        return {};
    const std::u16string units = Uni::ToUTF16Native(text);
    std::vector<size_t> starts;
    size_t offset = 0, index = 0;
    for (const size_t start : ICU::FindLineBreaks(units)) {
        offset += Uni::FromUTF16Native(std::u16string_view(units).substr(index, start - index)).size();
        index = start;
        if (IsSoutheastAsian(units[start - 1]))
            starts.push_back(offset);
    }
    return starts;
}

}  // namespace

bool SimpleTextRun::Validate(std::vector<std::string>& errors) const {
    if (Uni::IsValidUtf8(m_text))
        return true;
    errors.emplace_back("Bad text run! Not valid utf8.");
    return false;
}

iMutableElement* SimpleTextRun::AsMutable(const PaginationCtx& ctx) {
    LAYOUT_CHECK(ctx.m_flow == eRightDir);
    const auto get_same = [this](iContentElement* element) -> const SimpleTextRun* {
        const auto* run = dynamic_cast<const SimpleTextRun*>(element);
        return run && run->m_style == m_style ? run : nullptr;
    };
    const SimpleTextRun* whole = this;
    iContentElement* next = Next();
    if (get_same(next)) {
        std::string text = m_text;
        for (; const SimpleTextRun* run = get_same(next); next = next->Next())
            text += run->m_text;
        whole = &ctx.Make<SimpleTextRun>(std::move(text), m_style, m_paragraph_style);
    }
    auto& run = ctx.Make<MutableTextRun>(*whole);
    run.SetNext(next);
    return &run;
}

void SimpleTextRun::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "TextRun");
    m_style.Describe(writer);
    writer.WriteText("Content", m_text);
}

MutableTextRun::MutableTextRun(const SimpleTextRun& run)
    : m_text(run.GetText()),
      m_word_starts(FindHiddenWordStarts(m_text)),
      m_style(run.GetStyle()),
      m_paragraph_style(run.GetParagraphStyle()),
      m_signal(FindSignal(m_text, 0)) {}

void MutableTextRun::MoveTo(size_t offset) {
    m_position = offset;
    if (offset > m_signal)
        m_signal = FindSignal(m_text, offset);
}

SignalID MutableTextRun::GetSignal() const {
    if (m_begins_with_tab)
        return SignalTab;
    if (m_position < m_signal || m_position == m_text.size())
        return SignalNone;
    switch (m_text[m_position]) {
        case '\t':
            return SignalTab;
        case '\f':
            return SignalPageBreak;
        default:
            return SignalNewLine;
    }
}

iContentElement* MutableTextRun::SkipSignal() {
    if (m_begins_with_tab) {
        m_begins_with_tab = false;
        return this;
    }
    const std::string_view pair = m_text.substr(m_position, 2);
    MoveTo(m_position + (pair == "\r\n" || pair == "\n\r" ? 2 : 1));
    return GetRest();
}

void MutableTextRun::PlaceContent(const PaginationCtx& ctx, ResultBox& result) {
    TextFont& font = ctx.Core().GetTextFaces().GetFont(m_style);
    result.Shape() = font.GetLineHeight(m_paragraph_style, ctx.m_stack);
    const int32_t room = ctx.m_available.FreeSpaceAlong(ctx.m_flow, {});
    GlyphLine line;
    const size_t end = FillLine(font, room, ctx.ShouldForceLineBreak(ctx.m_flow), line);
    if (end == m_position && end < m_signal) {
        IntVec2 shortfall;
        shortfall[ctx.m_flow] = line.width - room;
        result.SetCannotPlace(shortfall);
        BeginNextLine();
        result.m_next = GetRest();
        return;
    }

    result.Shape().extent[ctx.m_flow] = line.width;
    result.Block().SetTextStyle(m_style);
    line.Show(m_text.substr(0, end), result.Block());
    DrawDecorations(ctx, line.width, result.Block());

    const bool is_full = end < m_signal;
    MoveTo(end);
    if (is_full) {
        BeginNextLine();
        result.m_flags |= ResultBox::e_line_ended;
    }
    result.m_next = GetRest();
}

/// Returns where the text ends that the line takes. If there is none, the line holds what was too wide.
size_t MutableTextRun::FillLine(TextFont& font, int32_t room, bool is_forced, GlyphLine& line) const {
    struct Place {
        size_t offset, num_glyphs;
        int32_t width;
    };
    const std::string_view text = m_text.substr(0, m_signal);
    Place last_break{m_position, 0, 0};
    Place here = last_break;
    while (here.offset < text.size()) {
        if (here.offset > m_position && MayBreakBefore(here.offset))
            last_break = here;
        const size_t next = font.AddCharacter(text, here.offset, line);
        if (line.width > room) {
            if (last_break.offset == m_position) {
                if (!is_forced)
                    return m_position;
                if (here.offset == m_position)
                    return next;
                last_break = here;
            }
            line.glyphs.resize(last_break.num_glyphs);
            line.width = last_break.width;
            return last_break.offset;
        }
        here = {next, line.glyphs.size(), line.width};
    }
    return here.offset;
}

bool MutableTextRun::MayBreakBefore(size_t offset) const {
    const auto first = static_cast<uint8_t>(m_text[offset]);
    if (first < 0xE2 || first > 0xE9)
        return first == ' ' || first == '-' || std::ranges::binary_search(m_word_starts, offset);
    char32_t character = 0;
    Uni::CodePoint_from_UTF8_Multi(m_text.data() + offset, m_text.size() - offset, character);
    return IsIdeograph(character) && !IsClosingPunctuation(character);
}

/// Blanks at the end of a full line vanish, and a line end behind them is the end of that line.
void MutableTextRun::BeginNextLine() {
    MoveTo(std::min(m_text.find_first_not_of(' ', m_position), m_text.size()));
    if (GetSignal() == SignalNewLine)
        SkipSignal();
    else if (m_position < m_signal)
        m_begins_with_tab = m_paragraph_style.GetLineBreakingRule() == LineBreakCode;
}

void MutableTextRun::DrawDecorations(const PaginationCtx& ctx, int32_t length, iContentHandler& handler) const {
    const int32_t size = FromPoints(m_style.GetPointSize());
    const auto draw = [&](int32_t offset) {
        const IntVec2 start = Along(ctx.m_stack, offset);
        const IntVec2 line = Along(ctx.m_flow, length);
        handler.Move(start);
        handler.SetLineColor(m_style.GetColor());
        handler.SetLineWidth(size / 15);
        handler.DrawLine(line);
        handler.Move(-(start + line));
    };
    if (m_style.GetUnderline())
        draw(size / 5);
    if (m_style.GetStrikeThrough())
        draw(-(size / 5));
}

}  // namespace vnx::Layout
