#include "SDF/Parser/StreamBounds.h"

#include <algorithm>

#include "SDF/Indirect.h"
#include "SDF/Parser/CharClass.h"

namespace vnx::SDF {
namespace {

/// Comments are not skipped: in binary data a "%" is none.
void SkipBlanks(Lexer& lexer) {
    while (lexer.PeekByte() != Lexer::e_eof && CharClass::IsWhiteSpace(lexer.PeekByte()))
        lexer.Advance(1);
}

bool SkipDigits(Lexer& lexer) {
    const uint64_t start = lexer.Tell();
    while (CharClass::IsDigit(lexer.PeekByte()))
        lexer.Advance(1);
    const bool has_digits = lexer.Tell() > start;
    SkipBlanks(lexer);
    return has_digits;
}

/// Moves only when all of it is there.
bool SkipKeyword(Lexer& lexer, std::string_view keyword) {
    const uint64_t start = lexer.Tell();
    if (lexer.SkipText(keyword))
        return true;
    lexer.Seek(start);
    return false;
}

/// "endobj", or where that is missing, the next object, the table or the end of the file.
bool IsAtObjectEnd(Lexer& lexer) {
    lexer.SkipWhiteSpace();
    if (CharClass::IsDigit(lexer.PeekByte()))
        return SkipDigits(lexer) && SkipDigits(lexer) && lexer.SkipText("obj");
    return lexer.PeekByte() == Lexer::e_eof || SkipKeyword(lexer, "endobj") || SkipKeyword(lexer, "xref") ||
           SkipKeyword(lexer, "trailer");
}

/// The first mark that starts before `limit`.
std::optional<StreamEnds::Place> Search(Lexer& lexer, StreamEnds::Mark mark, uint64_t offset, uint64_t limit) {
    static constexpr std::string_view words[] = {"endstream", "endobj", "0 obj"};
    const std::string_view word = words[mark];
    const uint64_t last_end = limit > UINT64_MAX - word.size() ? UINT64_MAX : limit + word.size() - 1;
    for (lexer.Seek(offset); lexer.SkipPast(word, last_end);) {
        const uint64_t end = lexer.Tell();
        if (mark == StreamEnds::e_header || IsAtObjectEnd(lexer))
            return StreamEnds::Place{end - word.size(), end};
        lexer.Seek(end);
    }
    return std::nullopt;
}

struct End {
    uint64_t length;
    bool is_endstream;
};

/// The first "endstream" that ends an object, or such an "endobj" after so many bytes. Where it isn't known how many,
/// the first "endobj" tells whether they count at all. The lexer stops behind it.
std::optional<End> FindEnd(Lexer& lexer, StreamEnds& ends, uint64_t data_offset,
                           std::optional<uint64_t> least_before_endobj) {
    const auto endstream = ends.Find(lexer, StreamEnds::e_endstream, data_offset);
    auto endobj = ends.Find(lexer, StreamEnds::e_endobj, data_offset + least_before_endobj.value_or(0));
    // In an attached PDF file, an "endobj" belongs to an object that began in the data.
    if (endobj && !least_before_endobj && HoldsObjects(lexer, ends, data_offset, endobj->end))
        endobj.reset();

    const bool is_endstream = endstream && !(endobj && endobj->start < endstream->start);
    const auto& found = is_endstream ? endstream : endobj;
    if (!found)
        return std::nullopt;
    End end{found->start - data_offset, is_endstream};
    if (end.length > 0) {
        lexer.Seek(found->start - 1);
        end.length -= CharClass::IsEol(lexer.PeekByte());
    }
    lexer.Seek(found->end);
    return end;
}

}  // namespace

void UnreadAfter(Lexer& lexer, std::string_view keyword) {
    lexer.Seek(lexer.Tell() - (lexer.GetText().size() - keyword.size()));
}

uint64_t SkipToStreamData(Lexer& lexer) {
    while (lexer.SkipByte(' ') || lexer.SkipByte('\t')) {
    }
    lexer.SkipEol();
    return lexer.Tell();
}

bool IsStreamEnd(Lexer& lexer, uint64_t data_offset, uint64_t length) {
    constexpr uint64_t e_short = 2048;
    if (length < e_short) {  // one read then serves this check and the data
        lexer.Seek(data_offset);
        lexer.PeekByte();
    }
    lexer.Seek(data_offset + length);
    SkipBlanks(lexer);
    return lexer.SkipText("end") && lexer.SkipText(lexer.PeekByte() == 's' ? "stream" : "obj");
}

std::optional<StreamEnds::Place> StreamEnds::Find(Lexer& lexer, Mark mark, uint64_t offset) {
    if (offset >= m_doc.GetInputSize())
        return std::nullopt;
    const std::lock_guard lock(m_mutex);
    std::map<uint64_t, Known>& known = m_known[mark];
    auto next = known.lower_bound(offset);
    if (next == known.end() || next->second.searched_from > offset) {
        const uint64_t limit = next == known.end() ? UINT64_MAX : next->second.searched_from;
        if (const auto found = Search(lexer, mark, offset, limit))
            next = known.insert_or_assign(found->start, Known{offset, found->end}).first;
        else if (next == known.end())
            next = known.insert_or_assign(UINT64_MAX, Known{offset, UINT64_MAX}).first;
        else
            next->second.searched_from = offset;
    }
    return next->first == UINT64_MAX ? std::nullopt : std::optional(Place{next->first, next->second.end});
}

uint64_t StreamEnds::FindNextObject(Lexer& lexer, uint64_t offset) {
    const std::lock_guard lock(m_mutex);
    if (m_objects.empty()) {
        for (const Indirect* record : m_doc.GetOwner().GetImpl().GetXRef().Records())
            if (record && record->GetState() == Indirect::e_in_use)
                m_objects.push_back(record->GetOffset());
        std::ranges::sort(m_objects);
    }
    const uint64_t end = m_doc.GetInputSize();
    const auto is_object = [&](uint64_t place) {
        constexpr uint64_t e_max_rereading = 200;
        if (m_skipped / e_max_rereading > end)
            return false;
        lexer.Seek(place);
        lexer.SkipWhiteSpace();
        const bool is_header = SkipDigits(lexer) && SkipDigits(lexer) && lexer.SkipText("obj");
        m_skipped += lexer.Tell() - place;
        return is_header;
    };
    const auto first = std::ranges::upper_bound(m_objects, offset);
    const auto next =
        std::find_if(first, m_objects.end(), [&](uint64_t place) { return place >= end || is_object(place); });
    const uint64_t found = next == m_objects.end() ? end : std::min(*next, end);
    // The table of a damaged file may lead into the midst of a stream, a million times: nobody looks there again.
    std::fill(first, next, found);
    return found;
}

void StreamEnds::BeforeReOpen() {
    const std::lock_guard lock(m_mutex);
    m_objects.clear();
    m_skipped = 0;
    for (auto& known : m_known)
        known.clear();
}

bool HoldsObjects(Lexer& lexer, StreamEnds& ends, uint64_t data_offset, uint64_t end) {
    const auto header = ends.Find(lexer, StreamEnds::e_header, data_offset);
    return header && header->end <= end;
}

std::optional<uint64_t> CalcStmLength(Lexer& lexer, StreamEnds& ends, uint64_t data_offset,
                                      std::optional<uint64_t> declared) {
    const std::optional<End> end = FindEnd(lexer, ends, data_offset, declared);
    if (!end)
        return std::nullopt;
    return end->is_endstream ? end->length : declared.value_or(end->length);
}

uint64_t CalcUnclosedStmLength(Lexer& lexer, StreamEnds& ends, uint64_t data_offset, uint64_t available) {
    const std::optional<End> end = FindEnd(lexer, ends, data_offset, 0);
    return end ? end->length : available;
}

}  // namespace vnx::SDF
