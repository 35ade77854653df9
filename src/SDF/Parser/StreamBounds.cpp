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

/// "endobj", or where that is missing, the next object, the table or the end of the file.
bool IsAtObjectEnd(Lexer& lexer) {
    lexer.SkipWhiteSpace();
    if (CharClass::IsDigit(lexer.PeekByte()))
        return SkipDigits(lexer) && SkipDigits(lexer) && lexer.SkipText("obj");
    return lexer.PeekByte() == Lexer::e_eof || lexer.SkipText(lexer.PeekByte() == 'x' ? "xref" : "endobj");
}

/// The length up to the first `keyword` that ends an object, behind which the lexer stops.
std::optional<uint64_t> MeasureUpTo(std::string_view keyword, Lexer& lexer, uint64_t data_offset) {
    for (lexer.Seek(data_offset); lexer.SkipPast(keyword);) {
        const uint64_t behind = lexer.Tell();
        if (!IsAtObjectEnd(lexer))
            continue;

        uint64_t data_end = behind - keyword.size();
        if (data_end > data_offset) {
            lexer.Seek(data_end - 1);
            data_end -= CharClass::IsEol(lexer.PeekByte());
        }
        lexer.Seek(behind);
        return data_end - data_offset;
    }
    return std::nullopt;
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

std::optional<uint64_t> CalcStmLength(Lexer& lexer, uint64_t data_offset) {
    return MeasureUpTo("endstream", lexer, data_offset);
}

uint64_t CalcUnclosedStmLength(Lexer& lexer, uint64_t data_offset, uint64_t available) {
    return MeasureUpTo("endobj", lexer, data_offset).value_or(available);
}

}  // namespace vnx::SDF
