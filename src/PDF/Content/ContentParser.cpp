#include "PDF/Content/ContentParser.h"

#include <array>
#include <utility>

#include "Common/XMLEscape.h"
#include "Filters/FilterReader.h"
#include "PDF/Content/ContentWindow.h"
#include "PDF/Content/InlineImageReader.h"
#include "PDF/GState.h"
#include "SDF/Damage.h"
#include "SDF/Name.h"
#include "SDF/NameText.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/Parser/PDFASyntax.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF {
namespace {

using SDF::Lexer;
using SDF::Obj;

constexpr SDF::PDFA::ErrorCode e_corrupt_document = SDF::PDFA::e_PDFA0_1_1;
constexpr SDF::PDFA::ErrorCode e_corrupt_content = SDF::PDFA::e_PDFA0_1_2;
constexpr SDF::PDFA::ErrorCode e_illegal_operator = SDF::PDFA::e_PDFA2_10_1;

/// The colour spaces that need no resource; null for any other name.
Obj* FindPlainColorSpace(std::string_view name) {
    // Never deleted: threads may be drawing while the process exits.
    static auto& spaces = *new std::array<SDF::Name, 4>{"DeviceGray", "DeviceRGB", "DeviceCMYK", "Pattern"};
    for (SDF::Name& space : spaces)
        if (space.GetText() == name)
            return &space;
    return nullptr;
}

/// Whether a stream that ends with an unfinished string goes on in this one. It would nearly always open a string of
/// its own first.
bool HasEndOfString(Common::ByteSpan cut, Common::ByteSpan next) {
    Lexer lexer(cut);
    lexer.SkipWhiteSpace();
    const std::string_view text = Common::AsText(next);
    const size_t end =
        lexer.PeekByte() == '(' ? text.find_first_of("()") : text.find_first_not_of("0123456789ABCDEFabcdef \t\r\n");
    return end != text.npos && text[end] == (lexer.PeekByte() == '(' ? ')' : '>');
}

/// In pieces, since an array that grows to gigabytes is copied as a whole now and then, and heeds no cancel meanwhile.
using Pieces = std::vector<std::vector<uint8_t>>;

/// False when it was cancelled before the end.
bool ReadPieces(Filters::Filter& decoder, Pieces& pieces, const Common::CancelFlag* cancel) {
    constexpr size_t e_full_piece = 32 << 20;
    Filters::FilterReader reader(decoder);
    uint64_t size = 0;
    for (auto window = reader.Window(); !window.empty(); window = reader.Window()) {
        if (Common::IsCancelled(cancel))
            return false;
        size += window.size();
        VNX_CHECK(size <= Common::Limits::max_stream_bytes, "Content stream is too large");
        if (pieces.back().size() >= e_full_piece)
            pieces.emplace_back();
        pieces.back().insert(pieces.back().end(), window.begin(), window.end());
        reader.Advance(window.size());
    }
    return true;
}

bool JoinPieces(Pieces pieces, std::vector<uint8_t>& data, const Common::CancelFlag* cancel) {
    if (pieces.size() == 1) {
        data = std::move(pieces.front());
        return true;
    }
    size_t size = 0;
    for (const auto& piece : pieces)
        size += piece.size();
    data.reserve(size);
    for (auto& piece : pieces) {
        if (Common::IsCancelled(cancel))
            return false;
        data.insert(data.end(), piece.begin(), piece.end());
        piece = std::vector<uint8_t>();
    }
    return true;
}

/// False when it was cancelled before the end. When it throws, `data` has what came before the damage.
bool ReadContent(Filters::Filter& decoder, std::vector<uint8_t>& data, const Common::CancelFlag* cancel) {
    Pieces pieces(1);
    pieces.front() = std::move(data);  // empty, but its memory serves again
    bool is_whole = true;
    std::exception_ptr damage;
    Common::SurviveDamage([&] { is_whole = ReadPieces(decoder, pieces, cancel); },
                          [&](const Common::Exception&) { damage = std::current_exception(); });
    if (!is_whole || !JoinPieces(std::move(pieces), data, cancel))
        return false;
    if (damage)
        std::rethrow_exception(damage);
    return true;
}

}  // namespace

// Streams

Obj* FindPageContents(const Obj& page) {
    Obj* contents = page.FindObj("Contents");
    VNX_CHECK(!contents || contents->IsStream() || contents->IsArray(), "Bad page");
    return contents;
}

void ContentParser::Open(Common::ByteSpan content, Obj* stream) {
    mp_content = stream;
    m_streams.clear();
    m_next_stream = 0;
    mp_stream = SDF::Identity(stream);
    mp_window = nullptr;
    m_data = std::vector<uint8_t>();
    m_decoded_size = content.size();
    m_decoding_error = nullptr;
    m_keeps_operands = false;
    m_lexer.SetInput(content);
    m_lexer.SetPDFAErrors(stream ? SDF::PDFA::GetErrors(stream->GetDoc()) : nullptr, stream);
}

void ContentParser::Open(Obj* content) {
    Open({}, content);
    if (!content->IsArray())
        return Decode(*content);
    for (const Obj* item : content->Elements())  // not the references, which lead nowhere once their object is freed
        m_streams.push_back(item->IsStream() ? item->Resolve() : item);
}

void ContentParser::Decode(const Obj& stream) {
    mp_stream = SDF::Identity(&stream);
    m_lexer.SetInput(Common::ByteSpan());
    SDF::SurviveDamage([&] { mp_window = ContentWindow::OpenIfLarge(stream, mpp_cancel); });
    if (mp_window)
        return m_lexer.SetInput(*mp_window);

    m_data.clear();
    std::unique_ptr<Filters::Filter> decoder;
    const auto decode = [&] {
        decoder = stream.GetDecodedStream();
        if (ReadContent(*decoder, m_data, GetCancelFlag()))
            return SDF::NoteIfCutShort(stream, *decoder);
        m_data.clear();
        m_decoding_error = MakeCancelError();
    };
    // What comes before the damage is good content.
    const auto keep_error = [&](const Common::Exception& error) {
        SDF::NoteDamage(stream, {error.GetMessage()});
        m_decoding_error = std::current_exception();
    };
    if (!Common::SurviveDamage(decode, keep_error) && !decoder)
        std::rethrow_exception(std::exchange(m_decoding_error, nullptr));
    m_decoded_size += m_data.size();
    m_lexer.SetInput(m_data);
}

uint64_t ContentParser::GetDecodedSize() const {
    return m_decoded_size + (mp_window ? mp_window->GetDecodedSize() : 0);
}

/// Goes on with all the rest of the stream in memory.
void ContentParser::LeaveWindow() {
    if (!mp_window)
        return;
    const size_t unread = m_lexer.GetWindow().size();
    m_lexer.SetInput(Common::ByteSpan());
    const std::shared_ptr<ContentWindow> window = std::move(mp_window);
    window->Consume(window->Size() - unread);
    m_data = Filters::ReadAll(*window);
    m_decoded_size += window->GetDecodedSize();
    m_decoding_error = window->GetError();
    m_lexer.SetInput(m_data);
}

bool ContentParser::OpenNextStream() {
    if (Common::IsCancelled(GetCancelFlag()))
        return false;
    LeaveWindow();
    if (m_decoding_error)
        std::rethrow_exception(std::exchange(m_decoding_error, nullptr));
    while (m_next_stream < m_streams.size()) {
        const Obj* item = m_streams[m_next_stream++];
        if (item->IsStream()) {
            Decode(*item);
            return true;
        }
        SDF::PDFA::AddErrorRef(e_corrupt_content, item);
    }
    return false;
}

/// Where the rest of a stream is a string that the next one ends, puts it before that.
bool ContentParser::JoinCutString(uint64_t start) {
    if (m_next_stream == m_streams.size() || mp_window || m_decoding_error || m_lexer.PeekByte() != Lexer::e_eof)
        return false;
    const Obj& next = *m_streams[m_next_stream];
    const std::vector<uint8_t> cut(m_data.begin() + static_cast<ptrdiff_t>(start), m_data.end());
    bool goes_on = false;
    SDF::SurviveDamage([&] {
        const auto decoder = next.IsStream() ? next.GetDecodedStream() : nullptr;
        if (!decoder)
            return;
        std::vector<uint8_t> text;
        goes_on = ReadContent(*decoder, text, GetCancelFlag()) && HasEndOfString(cut, text);
    });
    if (!goes_on)
        return false;
    OpenNextStream();
    LeaveWindow();
    m_data.insert(m_data.begin(), cut.begin(), cut.end());
    m_lexer.SetInput(m_data);
    return true;
}

// Tokens

const Operation* ContentParser::Next() {
    for (;;) {
        if (!std::exchange(m_keeps_operands, false))
            m_operands.Clear();
        const OperatorSyntax* syntax = ReadOperands();
        if (!syntax)
            return nullptr;
        const bool is_good = ReadOperation(*syntax);
        m_keeps_operands = m_operands.IsInContainer() && !(syntax->traits & OperatorSyntax::e_makes_element);
        if (is_good)
            return &m_operation;
    }
}

/// Some programs cut content into streams without looking, also in the middle of a string.
Lexer::Token ContentParser::ReadToken() {
    const uint64_t start = m_lexer.Tell();
    try {
        return m_lexer.Next();
    } catch (const Common::Exception&) {
        if (JoinCutString(start))
            return m_lexer.Next();
        if (!Common::IsCancelled(GetCancelFlag()))
            throw;
        m_decoding_error = MakeCancelError();
        return Lexer::e_end;
    }
}

/// Up to the next operator; null at the end of the content, and on a cancel.
const OperatorSyntax* ContentParser::ReadOperands() {
    for (;;) {
        if (Common::IsCancelled(GetCancelFlag())) {
            m_keeps_operands = true;
            return nullptr;
        }
        const Lexer::Token token = ReadToken();
        switch (token) {
            case Lexer::e_number:
                m_operands.Push({.type = Obj::e_number, .number = m_lexer.GetNumber()});
                break;
            case Lexer::e_name:
            case Lexer::e_string:
                m_operands.PushText(token == Lexer::e_name ? Obj::e_name : Obj::e_string, m_lexer.GetText());
                break;
            case Lexer::e_array_begin:
            case Lexer::e_dict_begin:
                m_operands.Open(token == Lexer::e_array_begin ? Obj::e_array : Obj::e_dict);
                break;
            case Lexer::e_array_end:
            case Lexer::e_dict_end:
                if (m_operands.IsIn(token == Lexer::e_array_end ? Obj::e_array : Obj::e_dict))
                    CloseContainer();
                else
                    Report(e_illegal_operator);
                break;
            case Lexer::e_keyword:
                if (const OperatorSyntax* syntax = ReadKeyword(m_lexer.GetText()))
                    return syntax;
                break;
            case Lexer::e_end:
                if (OpenNextStream() || Common::IsCancelled(GetCancelFlag()))
                    break;
                VNX_CHECK(!m_operands.IsInContainer(), "Illegal content stream end");
                return nullptr;
        }
    }
}

const OperatorSyntax* ContentParser::ReadKeyword(std::string_view token) {
    if (token == "true" || token == "false" || token == "null") {
        m_operands.Push({.type = token == "null" ? Obj::e_null : Obj::e_bool, .number = token == "true" ? 1.0 : 0.0});
        return nullptr;
    }
    const OperatorSyntax* syntax = Recognize(token);
    if (m_operands.IsInContainer()) [[unlikely]] {
        Report(e_corrupt_content);
        while (syntax && (syntax->traits & OperatorSyntax::e_takes_container) && m_operands.IsInContainer()) {
            Report(e_corrupt_document);
            CloseContainer();
        }
    } else if (!syntax) {
        m_operands.Clear();
    }
    return syntax;
}

const OperatorSyntax* ContentParser::Recognize(std::string_view token) {
    const OperatorSyntax* syntax = FindOperator(token);
    if (!syntax && m_lexer.GetPDFAErrors() && token != "endstream")
        Report(IsMisspeltOperator(token) ? e_corrupt_content : e_illegal_operator);
    return syntax;
}

void ContentParser::CloseContainer() {
    const Operand& closed = m_operands.Close();
    SDF::PDFA::CheckContainerSize(m_lexer, closed.type, closed.type == Obj::e_array ? closed.size : closed.size / 2);
}

bool ContentParser::Report(SDF::PDFA::ErrorCode code) const {
    m_lexer.Report(code);
    return false;
}

// Operands

bool ContentParser::ReadOperation(const OperatorSyntax& syntax) {
    m_operation.op = syntax.op;
    if (m_operands.Size() < syntax.operand_count) [[unlikely]] {
        Report(e_corrupt_content);
        return syntax.op == Operator::e_begin_marked_content && ReadMarkedContent(0);  // its "EMC" will come
    }
    if (syntax.traits & OperatorSyntax::e_has_objects)
        return ReadObjectOperands(syntax);
    ReadNumbers(syntax.operand_count);
    return syntax.op != Operator::e_none;
}

bool ContentParser::ReadObjectOperands(const OperatorSyntax& syntax) {
    switch (syntax.op) {
        case Operator::e_dash:
            return ReadDash();
        case Operator::e_intent:
            return ReadIntent();
        case Operator::e_ext_gstate:
            return ReadResource("ExtGState") || Report(e_corrupt_content);
        case Operator::e_font:
            return ReadFont();
        case Operator::e_next_line_show_spaced:
            ReadNumbers(2, 1);
            [[fallthrough]];
        case Operator::e_show_text:
        case Operator::e_next_line_show:
            ReadString();
            return true;
        case Operator::e_show_text_array:
            return ReadTextArray();
        case Operator::e_stroke_color_space:
        case Operator::e_fill_color_space:
            return ReadColorSpace();
        case Operator::e_stroke_color:
        case Operator::e_fill_color:
            return ReadColor();
        case Operator::e_shading:
            return ReadResource("Shading");
        case Operator::e_xobject:
            return ReadResource("XObject") || NoteMissing("The picture or form", m_operands.FromTop(0));
        case Operator::e_inline_image:
            LeaveWindow();  // the search for the image's end may go any distance ahead, and back again
            m_operation.image = ReadInlineImage(m_operands, m_lexer, m_resources, mp_content);
            m_decoded_size += m_operation.image->samples.size();
            return true;
        case Operator::e_begin_marked_content:
        case Operator::e_marked_content_point:
            return ReadMarkedContent(syntax.operand_count);
        default:
            return Report(e_illegal_operator);
    }
}

void ContentParser::ReadNumbers(size_t count, size_t skipped) {
    if (m_numbers.size() < count)
        m_numbers.resize(count);
    const Operand* operands = m_operands.All().last(count + skipped).data();
    for (size_t i = 0; i < count; ++i)
        m_numbers[i] = OperandStack::GetNumber(operands[i]);
    m_operation.numbers = {m_numbers.data(), count};
}

bool ContentParser::ReadResource(SDF::DictKey category) {
    const std::string_view name = m_operands.GetName(m_operands.FromTop(0));
    m_operation.object = m_resources.FindResource(category, name);
    return m_operation.object != nullptr;
}

/// What a file lost leaves nothing but a name.
bool ContentParser::NoteMissing(const char* what, const Operand& name) const {
    if (mp_stream)
        SDF::NoteDamage(*mp_stream, {what + Common::UStringToUtf8(u" \"" + SDF::NameToText(m_operands.GetName(name)) +
                                                                  u"\" is missing")});
    return false;
}

bool ContentParser::ReadFont() {
    ReadNumbers(1);
    const Operand& operand = m_operands.FromTop(1);
    const std::string_view name = m_operands.GetName(operand);
    m_operation.object = m_resources.FindResource("Font", name);
    if (m_operation.object)
        return true;
    if (!name.empty() && !name.starts_with("Helv"))  // which is what stands in
        NoteMissing("The font", operand);
    m_operation.object = m_resources.GetFont(name);
    return true;
}

bool ContentParser::ReadDash() {
    m_numbers.clear();
    for (const Operand& dash : m_operands.GetElements(m_operands.FromTop(1)))
        m_numbers.push_back(OperandStack::GetNumber(dash));
    m_numbers.push_back(OperandStack::GetNumber(m_operands.FromTop(0)));
    m_operation.numbers = m_numbers;
    return true;
}

bool ContentParser::ReadIntent() {
    if (m_operands.Size() == 0 || m_operands.FromTop(0).type != Obj::e_name)
        return Report(e_illegal_operator);
    m_numbers.assign(1, GState::GetRenderingIntentType(m_operands.GetName(m_operands.FromTop(0))));
    m_operation.numbers = m_numbers;
    return true;
}

bool ContentParser::ReadColorSpace() {
    const Operand& space = m_operands.FromTop(0);
    m_operation.owner = space.type == Obj::e_array ? m_operands.MakeObj(space) : nullptr;
    m_operation.object =
        space.type == Obj::e_name ? FindPlainColorSpace(m_operands.GetName(space)) : m_operation.owner.get();
    if (m_operation.object)
        return true;
    if (space.type != Obj::e_name)
        return Report(e_corrupt_content);
    return ReadResource("ColorSpace") || Report(e_illegal_operator);
}

bool ContentParser::ReadColor() {
    if (m_operands.FromTop(0).type != Obj::e_name) {
        ReadNumbers(m_operands.Size());
        return true;
    }
    ReadNumbers(m_operands.Size() - 1, 1);
    m_operation.op = m_operation.op == Operator::e_fill_color ? Operator::e_fill_pattern : Operator::e_stroke_pattern;
    return ReadResource("Pattern");
}

void ContentParser::ReadString() {
    m_text.assign(1, {.text = Common::AsBytes(m_operands.GetString(m_operands.FromTop(0))), .is_text = true});
    m_operation.text = m_text;
}

bool ContentParser::ReadTextArray() {
    m_text.clear();
    for (const Operand& item : m_operands.GetElements(m_operands.FromTop(0))) {
        if (item.type == Obj::e_string)
            m_text.push_back({Common::AsBytes(m_operands.GetString(item)), 0, true});
        else if (item.type == Obj::e_number)
            m_text.push_back({{}, item.number, false});
    }
    m_operation.text = m_text;
    return true;
}

bool ContentParser::ReadMarkedContent(size_t operand_count) {
    const bool has_tag = operand_count > 0 && m_operands.FromTop(operand_count - 1).type == Obj::e_name;
    m_operation.tag =
        std::make_shared<SDF::Name>(has_tag ? m_operands.GetName(m_operands.FromTop(operand_count - 1)) : "");
    m_operation.object = nullptr;
    m_operation.owner = nullptr;
    if (operand_count < 2)
        return true;

    const Operand& properties = m_operands.FromTop(0);
    if (properties.type == Obj::e_name) {
        ReadResource("Properties");
    } else if (properties.type == Obj::e_dict) {
        m_operation.owner = m_operands.MakeObj(properties);
        m_operation.object = m_operation.owner.get();
    }
    return true;
}

}  // namespace vnx::PDF
