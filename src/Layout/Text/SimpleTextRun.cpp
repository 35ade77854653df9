#include "Layout/Text/SimpleTextRun.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "Common/Ascii.h"
#include "Common/UString.h"
#include "Common/Unicode.h"
#include "Layout/LayoutException.h"
#include "Layout/PaginationContext.h"
#include "Layout/iDescriptionWriter.h"
#include "icu/ArabicLetters.h"
#include "icu/BIDIwrap.h"
#include "icu/LineBreaks.h"

namespace vnx::Layout {
namespace {

size_t FindSignal(std::string_view text, size_t offset) {
    return std::min(text.find_first_of("\t\n\f\r", offset), text.size());
}

/// Thai, Lao, Burmese and Khmer are written without blanks between words.
constexpr bool IsSoutheastAsian(char16_t c) {
    return (c >= 0x0E00 && c <= 0x0EFF) || (c >= 0x1000 && c <= 0x109F) || (c >= 0x1780 && c <= 0x17FF);
}

/// Chinese and Japanese, with its wide punctuation. Of rare ideographs it knows the first half.
constexpr bool IsEastAsian(char16_t c) {
    return (c >= 0x2E80 && c <= 0xA4CF) || (c >= 0xD840 && c <= 0xD8BF) || (c >= 0xF900 && c <= 0xFAFF) ||
           (c >= 0xFE30 && c <= 0xFE4F) || (c >= 0xFF00 && c <= 0xFFEF);
}

/// Elsewhere lines end at blanks and hyphens alone, although dashes and arrows would let them.
bool MayEndLine(char16_t before, char16_t after) {
    return IsSoutheastAsian(before) || IsEastAsian(before) || IsEastAsian(after);
}

/// For each byte of the text whether a line may begin there, as far as no blank shows it. Empty when none may.
std::vector<bool> FindLineStarts(std::string_view text) {
    const auto begins_some = [](uint8_t byte) {
        return byte == 0xE0 || byte == 0xE1 || (byte >= 0xE3 && byte <= 0xF0);
    };
    if (std::ranges::none_of(text, begins_some))
        return {};
    const std::u16string units = Uni::ToUTF16Native(text);
    std::vector<bool> starts(text.size());
    size_t offset = 0, index = 0;
    for (const size_t start : ICU::FindLineBreaks(units, MayEndLine)) {
        for (; index < start; ++index)
            offset += units[index] < 0x80 ? 1 : units[index] < 0x800 || Uni::IsSurrogate(units[index]) ? 2 : 3;
        starts[offset] = true;
    }
    return starts;
}

UString ToUString(std::string_view text) { return UString(text, UString::e_utf8); }

bool HasRightToLeft(std::string_view text) {
    const auto begins_some = [](uint8_t byte) { return (byte >= 0xD6 && byte <= 0xE0) || byte == 0xEF; };
    return std::ranges::any_of(text, begins_some) && std::ranges::any_of(ToUString(text).View(), ICU::IsRightToLeft);
}

/// Whether the paragraph at the start of the text does: its first letter says so.
bool BeginsOnRight(std::string_view text) {
    for (size_t length; !text.empty(); text.remove_prefix(length)) {
        length = 1;
        if (const char byte = text[0]; Ascii::IsLetter(byte) || byte == '\n' || byte == '\f' || byte == '\r')
            return false;
        if (static_cast<uint8_t>(text[0]) < 0x80)
            continue;
        char32_t character = 0;
        length = Uni::CodePoint_from_UTF8_Multi(text.data(), text.size(), character);
        const UCharDirection direction = u_charDirection(static_cast<UChar32>(character));
        if (length == 0 || direction == U_LEFT_TO_RIGHT)
            return false;
        if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC)
            return true;
    }
    return false;
}

/// As a line stands on the page from left to right.
std::string ToPaintedOrder(std::string_view line, bool begins_on_right) {
    return ICU::TransformBidi(ToUString(line), begins_on_right, ICU::Marks::e_last).ConvertToUtf8();
}

GlyphLine SetLine(TextFont& font, std::string_view text) {
    GlyphLine line;
    for (size_t offset = 0; offset < text.size();)
        offset = font.AddCharacter(text, offset, line);
    return line;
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
    const bool has_right_to_left = HasRightToLeft(whole->m_text);
    if (has_right_to_left)  // Arabic letters join their neighbours before anybody measures them
        whole = &ctx.Make<SimpleTextRun>(ICU::JoinLetters(ToUString(whole->m_text)).ConvertToUtf8(), m_style,
                                         m_paragraph_style);
    auto& run = ctx.Make<MutableTextRun>(*whole, has_right_to_left);
    run.SetNext(next);
    return &run;
}

void SimpleTextRun::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "TextRun");
    m_style.Describe(writer);
    writer.WriteText("Content", m_text);
}

MutableTextRun::MutableTextRun(const SimpleTextRun& run, bool has_right_to_left)
    : m_text(run.GetText()),
      m_line_starts(FindLineStarts(m_text)),
      m_style(run.GetStyle()),
      m_paragraph_style(run.GetParagraphStyle()),
      m_has_right_to_left(has_right_to_left),
      m_signal(FindSignal(m_text, 0)) {
    BeginParagraph();
}

void MutableTextRun::BeginParagraph() {
    // Comments in a source file keep the indents of their lines.
    const bool is_code = m_paragraph_style.GetLineBreakingRule() == LineBreakCode;
    m_begins_on_right = m_has_right_to_left && !is_code && BeginsOnRight(m_text.substr(m_position));
}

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
    if (pair[0] != '\t')
        BeginParagraph();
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

    std::string_view text = m_text.substr(0, end);
    std::string painted;
    if (m_has_right_to_left) {
        painted = ToPaintedOrder(text.substr(m_position), m_begins_on_right);
        line = SetLine(font, painted);
        text = painted;
    }
    result.Shape().extent[ctx.m_flow] = line.width;
    result.Block().SetTextStyle(m_style);
    line.Show(text, result.Block());
    DrawDecorations(ctx, line.width, result.Block());

    if (m_begins_on_right)
        result.m_flags |= ResultBox::e_begins_on_right;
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
    return m_text[offset] == ' ' || m_text[offset] == '-' || (!m_line_starts.empty() && m_line_starts[offset]);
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
