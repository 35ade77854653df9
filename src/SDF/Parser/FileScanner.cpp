#include "SDF/Parser/FileScanner.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "Filters/Filter.h"
#include "SDF/DocImpl.h"
#include "SDF/Parser/CharClass.h"
#include "SDF/Parser/StreamBounds.h"

namespace vnx::SDF {

namespace {

constexpr std::string_view e_encryption_names[] = {"Filter", "Standard", "O", "U", "P"};

}  // namespace

FileScanner::FileScanner(const DocImpl& doc)
    : mp_input(doc.CreateInputIterator()), m_file_size(doc.GetInputSize()), m_lexer(*mp_input), m_ends(doc) {
    m_lexer.SetForgiving(true);
}

FileScanner::~FileScanner() = default;

FileScanner::Result FileScanner::Scan() {
    ScanOnce();
    m_lengths = std::exchange(m_integers, {});
    if (std::ranges::any_of(std::exchange(m_guesses, {}), [this](const Guess& guess) { return IsWrong(guess); })) {
        m_result = {};
        m_searched_in_vain = m_unended_count = 0;
        ScanOnce();
    }
    return std::move(m_result);
}

bool FileScanner::IsWrong(const Guess& guess) {
    const auto length = m_lengths.find(guess.length_num);
    return length != m_lengths.end() && length->second != guess.length &&
           length->second <= m_file_size - guess.data_offset && IsStreamEnd(m_lexer, guess.data_offset, length->second);
}

void FileScanner::ScanOnce() {
    m_lexer.Seek(0);
    for (m_lexer.SkipWhiteSpace(); m_lexer.PeekByte() != Lexer::e_eof; m_lexer.SkipWhiteSpace()) {
        const uint64_t offset = m_lexer.Tell();
        const Lexer::Token token = SkipStringOrJunk() ? Lexer::e_string : m_lexer.Next();
        if (token == Lexer::e_keyword)
            OnKeyword(m_lexer.GetText());
        else if (m_open)
            NoteValue(token);

        if (token == Lexer::e_number) {
            m_numbers[0] = m_numbers[1];
            m_numbers[1] = {offset, m_lexer.GetNumber()};
            m_number_count = std::min(m_number_count + 1, 2);
        } else {
            m_number_count = 0;
        }
    }
    const bool is_cut_off = m_open || m_unended_count == m_result.objects.size();
    CloseObject();
    if (is_cut_off)
        KeepOlderVersionOfLastObject();
}

/// An update that broke off must not cost the object that it was about to replace.
void FileScanner::KeepOlderVersionOfLastObject() {
    std::vector<Object>& objects = m_result.objects;
    if (objects.empty())
        return;
    if (std::ranges::count(objects, objects.back().obj_num, &Object::obj_num) > 1)
        objects.pop_back();
    else
        m_result.cut_off = objects.back().obj_num;
}

/// Takes what the lexer might fail on, or follow for too long. The digits of a hexadecimal string are left as words.
bool FileScanner::SkipStringOrJunk() {
    if (!m_open && m_lexer.SkipByte('('))
        return true;
    if (m_lexer.SkipByte('<')) {
        if (m_lexer.PeekByte() != '<')
            return true;
        m_lexer.Seek(m_lexer.Tell() - 1);
    }
    return m_lexer.SkipByte(')');
}

void FileScanner::NoteValue(Lexer::Token token) {
    OpenObject& open = *m_open;
    open.integer.reset();
    if (!std::exchange(open.has_value, true) && token == Lexer::e_number)
        open.integer = Common::SaturateCast<uint64_t>(m_lexer.GetNumber());
    const auto key = std::exchange(open.last_key, OpenObject::e_other);
    if (token == Lexer::e_dict_begin || token == Lexer::e_dict_end)
        open.depth += token == Lexer::e_dict_begin ? 1 : -1;
    if (open.depth != 1)
        return;

    if (token == Lexer::e_number && key == OpenObject::e_length) {
        open.length = Common::SaturateCast<uint64_t>(m_lexer.GetNumber());
        open.last_key = OpenObject::e_behind_length;
    } else if (token == Lexer::e_number && key == OpenObject::e_behind_length) {
        open.length_num = Common::SaturateCast<uint32_t>(static_cast<double>(*open.length));
        open.length.reset();
    } else if (token == Lexer::e_name) {
        const std::string_view name = m_lexer.GetText();
        if (key == OpenObject::e_type)
            open.stream_kind = name == "ObjStm" ? Object::e_obj_stream
                               : name == "XRef" ? Object::e_xref_stream
                                                : Object::e_plain;
        else if (name == "Length" || name == "Type")
            open.last_key = name == "Type" ? OpenObject::e_type : OpenObject::e_length;
        for (size_t i = 0; i < open.encryption_names.size(); ++i)
            if (name == e_encryption_names[i])
                open.encryption_names.set(i);
    }
}

void FileScanner::OnKeyword(std::string_view keyword) {
    const std::optional<uint32_t> obj_num = GetRecentObjNum();
    if (keyword == "R") {
        if (obj_num)
            m_result.referenced.push_back(*obj_num);
    } else if (keyword.starts_with("obj") && m_number_count == 2) {
        CloseObject();
        UnreadAfter(m_lexer, "obj");
        const auto gen_num = static_cast<uint16_t>(Common::SaturateCast<int64_t>(m_numbers[1].value));
        const Object object{m_numbers[0].offset, obj_num.value_or(0), gen_num};
        m_open = OpenObject{object};
    } else if (keyword.starts_with("endobj")) {
        CloseObject();
        UnreadAfter(m_lexer, "endobj");
    } else if (keyword.starts_with("stream") && m_open) {
        OnStream();
    } else if (keyword == "trailer") {
        CloseObject();
        m_result.trailers.push_back({m_lexer.Tell(), false});
    } else if (m_open) {
        NoteValue(Lexer::e_keyword);
    }
}

std::optional<uint32_t> FileScanner::GetRecentObjNum() const {
    const double number = m_numbers[0].value;
    if (m_number_count < 2 || number < 1 || number > Common::Limits::e_max_obj_num)
        return std::nullopt;
    return static_cast<uint32_t>(number);
}

void FileScanner::OnStream() {
    UnreadAfter(m_lexer, "stream");
    const uint64_t data_offset = SkipToStreamData(m_lexer);
    const std::optional<uint32_t> length_num = m_open->length_num;
    std::optional<uint64_t> length = m_open->length;
    if (const auto held = m_lengths.find(length_num.value_or(0)); held != m_lengths.end())
        length = held->second;
    const bool is_compressed = m_open->encryption_names.test(0);
    m_open->object.kind = m_open->stream_kind;
    if (m_open->stream_kind == Object::e_xref_stream)
        m_result.trailers.push_back({m_open->object.offset, true});
    CloseObject();

    // The length goes first: the data may be a PDF file with objects and streams of its own.
    if (length && *length <= m_file_size - data_offset && IsStreamEnd(m_lexer, data_offset, *length))
        return;
    if (data_offset >= m_searched_in_vain) {
        std::optional<uint64_t> found = CalcStmLength(m_lexer, m_ends, data_offset, length);
        const uint64_t behind = m_lexer.Tell();
        // Compressed data holds no objects: it was cut short, and the end is that of another stream.
        if (found && is_compressed && HoldsObjects(m_lexer, m_ends, data_offset, data_offset + *found))
            found.reset();
        else
            m_lexer.Seek(behind);
        if (found && length_num)
            m_guesses.push_back({data_offset, *found, *length_num});
        if (found && found != length)
            return;
        m_searched_in_vain = m_lexer.Tell();
    }
    m_unended_count = m_result.objects.size();
    m_lexer.Seek(data_offset);  // without an "endstream", the next object may begin anywhere
}

void FileScanner::CloseObject() {
    if (m_open && m_open->has_value && m_open->object.obj_num != 0) {
        if (m_open->encryption_names.all() && m_open->object.kind == Object::e_plain)
            m_open->object.kind = Object::e_encryption;
        m_result.objects.push_back(m_open->object);
        if (m_open->integer)
            m_integers[m_open->object.obj_num] = *m_open->integer;
    }
    m_open.reset();
}

}  // namespace vnx::SDF
