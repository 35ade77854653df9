#include "SDF/Parser/PDFASyntax.h"

#include <algorithm>

#include "Filters/Filter.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/Parser/CharClass.h"
#include "SDF/Parser/Lexer.h"

namespace vnx::SDF::PDFA {
namespace {

using namespace CharClass;

bool IsVersionLine(std::string_view start) {
    return start.size() >= 13 && start.starts_with("%PDF-1.") && start[7] >= '0' && start[7] <= '7' &&
           IsEol(start[8]) && (start[9] == '%' || start[10] == '%');
}

bool IsBinaryMarker(std::string_view text) {
    while (!text.empty() && IsWhiteSpace(text.front()))
        text.remove_prefix(1);
    return text.size() >= 5 && text.front() == '%' &&
           std::ranges::all_of(text.substr(1, 4), [](uint8_t c) { return c >= 128; });
}

const Obj* FindFileID(const Obj& trailer) {
    const Obj* id = trailer.FindArray("ID");
    const bool is_valid =
        id && !id->IsIndirect() && id->Size() == 2 && id->GetAt(0)->IsString() && id->GetAt(1)->IsString();
    return is_valid ? id : nullptr;
}

void CheckObjectHeader(Lexer& lexer, const Indirect& record, uint64_t offset) {
    lexer.Seek(offset > 0 ? offset - 1 : 0);
    const bool follows_eol = IsEol(lexer.GetByte());
    while (lexer.SkipEol()) {
    }
    if (!follows_eol || !IsDigit(lexer.PeekByte()))
        AddErrorRef(e_PDFA1_8_3, &record);

    lexer.Seek(offset);
    lexer.Next();
    if (!lexer.SkipByte(' ') || !IsDigit(lexer.PeekByte()))
        AddErrorRef(e_PDFA1_8_1, &record);
    lexer.Next();
    if (!lexer.SkipByte(' ') || lexer.PeekByte() != 'o')
        AddErrorRef(e_PDFA1_8_2, &record);
    lexer.SkipWhiteSpace();
    if (!lexer.SkipText("obj") || !IsEol(lexer.PeekByte()))
        AddErrorRef(e_PDFA1_8_5, &record);
}

void CheckObjectEnd(Lexer& lexer, const Indirect& record) {
    const auto ends_value = [&lexer](Lexer::Token token) {
        const std::string_view text = lexer.GetText();
        return token == Lexer::e_end ||
               (token == Lexer::e_keyword && (text.starts_with('e') || text.starts_with("stream")));
    };
    while (!ends_value(lexer.Next())) {
    }

    const bool is_stream = lexer.GetText().starts_with("stream");
    const uint64_t keyword_offset = lexer.Tell() - lexer.GetText().size();
    if (!IsEol(lexer.PeekByte()))
        AddErrorRef(is_stream ? e_PDFA1_7_1 : e_PDFA1_8_6, &record);
    lexer.Seek(keyword_offset - 1);
    if (!is_stream && !IsEol(lexer.PeekByte()))
        AddErrorRef(e_PDFA1_8_4, &record);
}

}  // namespace

void CheckFileHeader(PDFAComplianceImpl& errors, std::string_view file_start, const std::optional<FileHeader>& header) {
    if (!errors.IsPDFA1() && !IsVersionLine(file_start))
        errors.AddError(e_PDFA1_2_3);
    if (!header || header->offset != 0)
        errors.AddError(e_PDFA1_2_1);
    else if (!IsBinaryMarker(file_start.substr(header->text.size())))
        errors.AddError(e_PDFA1_2_2);
}

void CheckFileEnd(PDFAComplianceImpl& errors, Lexer& lexer) {
    lexer.SkipEol();
    const bool has_marker = lexer.SkipText("%%EOF");
    lexer.SkipEol();
    if (!has_marker || lexer.PeekByte() != Lexer::e_eof)
        errors.AddError(e_PDFA1_3_3);
}

void CheckTrailers(PDFAComplianceImpl& errors, const Obj& newest, const Obj* oldest) {
    const Obj* const id = FindFileID(newest);
    const Obj* const first_id = oldest ? FindFileID(*oldest) : nullptr;
    if (!id)
        errors.AddError(e_PDFA1_3_1);
    else if (first_id && !id->IsEqualValue(first_id))
        errors.AddError(e_PDFA1_3_4);
}

void CheckObjectSyntax(const Indirect& record, uint64_t offset) {
    const auto input = record.GetDocImpl().CreateInputIterator();
    Lexer lexer(*input);
    SurviveDamage([&] {
        CheckObjectHeader(lexer, record, offset);
        CheckObjectEnd(lexer, record);
    });
}

}  // namespace vnx::SDF::PDFA
