#include "SDF/Parser/StreamBounds.h"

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

struct End {
    uint64_t length;
    bool is_endstream;
};

/// The first "endstream" that ends an object, or such an "endobj" after so many bytes. Where it isn't known how many,
/// the first "endobj" tells whether they count at all. The lexer stops behind it.
std::optional<End> FindEnd(Lexer& lexer, uint64_t data_offset, std::optional<uint64_t> least_before_endobj) {
    constexpr std::string_view e_end = "end";
    for (lexer.Seek(data_offset); lexer.SkipPast(e_end);) {
        End end{lexer.Tell() - e_end.size() - data_offset, SkipKeyword(lexer, "stream")};
        if (!end.is_endstream && !(end.length >= least_before_endobj.value_or(0) && SkipKeyword(lexer, "obj")))
            continue;
        const uint64_t behind = lexer.Tell();
        if (!IsAtObjectEnd(lexer))
            continue;
        // In an attached PDF file, an "endobj" belongs to an object that began in the data.
        if (!end.is_endstream && !least_before_endobj && HoldsObjects(lexer, data_offset, behind)) {
            least_before_endobj = UINT64_MAX;
            lexer.Seek(behind);
            continue;
        }

        if (end.length > 0) {
            lexer.Seek(data_offset + end.length - 1);
            end.length -= CharClass::IsEol(lexer.PeekByte());
        }
        lexer.Seek(behind);
        return end;
    }
    return std::nullopt;
}

}  // namespace

void UnreadAfter(Lexer& lexer, std::string_view keyword) {
    lexer.Seek(lexer.Tell() - (lexer.GetText().size() - keyword.size()));
}

bool HoldsObjects(Lexer& lexer, uint64_t data_offset, uint64_t end) {
    lexer.Seek(data_offset);
    return lexer.SkipPast("0 obj", end);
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

std::optional<uint64_t> CalcStmLength(Lexer& lexer, uint64_t data_offset, std::optional<uint64_t> declared) {
    const std::optional<End> end = FindEnd(lexer, data_offset, declared);
    if (!end)
        return std::nullopt;
    return end->is_endstream ? end->length : declared.value_or(end->length);
}

uint64_t CalcUnclosedStmLength(Lexer& lexer, uint64_t data_offset, uint64_t available) {
    const std::optional<End> end = FindEnd(lexer, data_offset, 0);
    return end ? end->length : available;
}

}  // namespace vnx::SDF
