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

/// Takes one end-of-line marker off the front.
bool TakeEol(std::string_view& text) {
    const size_t size = text.starts_with("\r\n") ? 2 : !text.empty() && IsEol(text.front()) ? 1 : 0;
    text.remove_prefix(size);
    return size > 0;
}

/// Takes the first line off the front, such as "%PDF-1.4". From PDF/A-2 on, the versions behind 1.7 aren't known yet.
bool TakeVersionLine(std::string_view& text, bool is_pdfa1) {
    constexpr std::string_view e_start = "%PDF-";
    std::string_view version = text.substr(0, text.find_first_of("\r\n"));
    text.remove_prefix(version.size());
    const bool has_start = version.starts_with(e_start);
    version.remove_prefix(has_start ? e_start.size() : 0);
    return TakeEol(text) && has_start && version.size() == 3 && IsDigit(version[0]) && version[1] == '.' &&
           IsDigit(version[2]) && (is_pdfa1 || (version[0] == '1' && version[2] <= '7'));
}

bool IsBinaryMarker(std::string_view text) {
    return text.size() >= 5 && text.front() == '%' &&
           std::ranges::all_of(text.substr(1, 4), [](uint8_t c) { return c >= 128; });
}

const Obj* FindFileID(const Obj& trailer) {
    const Obj* id = trailer.FindArray("ID");
    const bool is_valid =
        id && !id->IsIndirect() && id->Size() == 2 &&
        std::ranges::all_of(id->Elements(), [](const Obj* part) { return part->IsString() && part->Size() > 0; });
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

void CheckContainerSize(const Lexer& lexer, Obj::Type type, size_t size) {
    constexpr size_t e_max_array_size = 8191, e_max_dict_size = 4095;
    if (size > (type == Obj::e_array ? e_max_array_size : e_max_dict_size) && lexer.GetPDFAErrors() &&
        lexer.GetPDFAErrors()->IsPDFA1())
        lexer.Report(type == Obj::e_array ? e_PDFA1_12_1 : e_PDFA1_12_2);
}

void CheckFileHeader(PDFAComplianceImpl& errors, std::string_view file_start, const std::optional<FileHeader>& header) {
    if (!TakeVersionLine(file_start, errors.IsPDFA1()))
        errors.AddError(e_PDFA1_2_3);
    if (!header || header->offset != 0)
        errors.AddError(e_PDFA1_2_1);
    else if (!IsBinaryMarker(file_start))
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
