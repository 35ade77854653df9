/*
 * Turns tokens into objects of one document, read from its file or from the decoded data of an
 * object stream. For an object in the file, ReadHeader moves the lexer to an offset and leaves it
 * behind "obj", and ReadValue must follow from there. ReadValue and ReadTrailer let the inherited
 * GetObj fill the operand stack, take the value off and clear the rest, so nothing is left over
 * for the next object. ContainerOperator turns references into records of the document.
 */
#include "SDF/Parser/ObjParser.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "Filters/Filter.h"
#include "SDF/DocImpl.h"
#include "SDF/FileStream.h"
#include "SDF/Null.h"
#include "SDF/PDFA/PDFAErrorCode.h"
#include "SDF/Parser/CharClass.h"
#include "SDF/Parser/StreamBounds.h"
#include "SDF/StreamFilters.h"

namespace vnx::SDF {
namespace {

// Prefixes count, so "endobj7", where a blank was lost, still closes what is open. The empty token
// is the end of the input.
bool EndsContainer(std::string_view token) {
    constexpr std::string_view e_keywords[] = {">>",  "endobj", "endstream", "stream",
                                               "obj", "xref",   "trailer",   "startxref"};
    return token.empty() ||
           std::ranges::any_of(e_keywords, [token](auto keyword) { return token.starts_with(keyword); });
}

}  // namespace

ObjParser::ObjParser(DocImpl& doc, UnknownNumbers unknown_numbers)
    : m_doc(doc), mp_input(doc.CreateInputIterator()), m_unknown_numbers(unknown_numbers) {
    m_lexer.SetInput(*mp_input);
    m_lexer.SetPDFAErrors(doc.GetPDFAErrors());
    m_lexer.SetForgiving(true);
}

ObjParser::ObjParser(DocImpl& doc, std::span<const uint8_t> data)
    : Parser(data), m_doc(doc), m_unknown_numbers(e_become_null) {
    m_lexer.SetPDFAErrors(doc.GetPDFAErrors());
    m_lexer.SetForgiving(true);
}

ObjParser::~ObjParser() = default;

// On failure the lexer stays where reading stopped; ObjLoader::Parse takes that position from Tell
// to count the bytes spent.
std::optional<ObjParser::Header> ObjParser::ReadHeader(uint64_t offset) {
    if (offset >= m_doc.GetInputSize())
        return std::nullopt;
    m_lexer.Seek(offset);

    double numbers[2];
    const auto read = [&](Lexer::Token expected) {
        m_lexer.SkipWhiteSpace();  // a wrong offset may lead into a string, which is not to be read
        return !CharClass::IsDelimiter(m_lexer.PeekByte()) && m_lexer.Next() == expected;
    };
    for (double& number : numbers) {
        if (!read(Lexer::e_number))
            return std::nullopt;
        number = m_lexer.GetNumber();
    }
    if (!read(Lexer::e_keyword) || !GetToken().starts_with("obj"))
        return std::nullopt;
    // A keyword may run on, as in "obj12"; going back behind its third letter lets 12 be read as
    // the value.
    UnreadAfter(m_lexer, "obj");
    return Header{Common::SaturateCast<int64_t>(numbers[0]),
                  static_cast<uint16_t>(Common::SaturateCast<int64_t>(numbers[1]))};
}

ObjPtr ObjParser::ReadValue(const Header& header) {
    ClearStack();
    const bool is_complete = GetObj();
    VNX_CHECK(GetOperandCount() > 0, "Operator endobj expects a single argument");
    // If GetObj stopped early, the word that stopped it is still the current token, so a
    // dictionary left open before "stream" can still become a stream.
    const std::string_view word = is_complete ? ReadWordBehindValue() : GetToken();
    if (word.starts_with("stream"))
        return MakeStream(header);
    if (word == "R" && GetOperandCount() == 2)
        ContainerOperator("R");

    ObjPtr value = TakeOperand(0);
    ClearStack();
    return value;
}

/// What makes a stream or a reference of the value. Any other slip behind it is not looked at, and so costs nothing.
std::string_view ObjParser::ReadWordBehindValue() {
    const auto is_before = [this](auto belongs) {
        m_lexer.SkipWhiteSpace();
        return belongs(m_lexer.PeekByte());
    };
    // For "6 0 R" the value is 6 at first; the digit brings in 0, and R ends the loop. Three
    // operands can't be a lone reference, so a long row of numbers is not read on.
    while (IsNumberOperand(0) && GetOperandCount() < 3 && is_before(CharClass::IsDigit))
        GetObj();
    return is_before(CharClass::IsDelimiter) || m_lexer.Next() != Lexer::e_keyword ? "" : GetToken();
}

std::unique_ptr<Dict> ObjParser::ReadTrailer() {
    ClearStack();
    GetObj();
    return TakeDict("Operator trailer expects a single dictionary");
}

bool ObjParser::ContainerOperator(std::string_view token) {
    int64_t obj_num = 0;
    if (token != "R" || !PopReference(obj_num)) {
        // False stops the reading at this token, which stays current for ReadValue. The empty
        // token stops here too, so front() below has a byte to look at.
        if (EndsContainer(token))
            return false;
        m_lexer.Report(PDFA::e_PDFA0_1_1);
        if (!CharClass::IsDelimiter(token.front()))
            Push(std::make_unique<Null>());  // a misspelt value keeps its place
        return true;
    }

    Indirect* record = nullptr;
    // Number 0 and numbers above the limit become null without touching the table.
    if (obj_num > 0 && obj_num <= Common::Limits::e_max_obj_num) {
        XRefTable& table = m_doc.GetXRef();
        record = m_unknown_numbers == e_get_records
                     ? &table.FindOrCreate(obj_num, {Indirect::e_free, Indirect::e_unset_offset})
                     : table.Find(obj_num);
    }
    Push(record ? ObjPtr(record) : std::make_unique<Null>());
    return true;
}

ObjPtr ObjParser::MakeStream(const Header& header) {
    std::unique_ptr<Dict> dict = TakeDict("Stream expects a dictionary as an argument");
    if (!m_doc.GetPDFAErrors())
        MendFilterNames(*dict);
    UnreadAfter(m_lexer, "stream");
    FileStream::Place place{SkipToStreamData(m_lexer), Common::SaturateCast<uint32_t>(header.obj_num), header.gen_num};

    // Later, other threads may be reading the dictionary.
    if (!dict->HasKey("Length")) {
        m_lexer.Report(PDFA::e_PDFA1_7_3);
        auto& ends = m_doc.GetAttachment<StreamEnds>();
        if (const std::optional<uint64_t> length = CalcStmLength(m_lexer, ends, place.offset)) {
            // With data at 1000, a calculated length of 500 and the next object at 1200, the
            // length becomes 200.
            place.length = std::min(*length, ends.FindNextObject(m_lexer, place.offset) - place.offset);
            dict->PutNumber("Length", static_cast<double>(place.length));
        }
    }
    return std::make_unique<FileStream>(std::move(dict), place);
}

std::unique_ptr<Dict> ObjParser::TakeDict(const char* failure) {
    VNX_CHECK(GetOperandCount() == 1 && GetOperand(0)->IsDict(), failure);
    std::unique_ptr<Dict> dict(static_cast<Dict*>(TakeOperand(0).release()));
    ClearStack();
    return dict;
}

}  // namespace vnx::SDF
