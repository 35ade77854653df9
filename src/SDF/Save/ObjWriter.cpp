#include "SDF/Save/ObjWriter.h"

#include <array>

#include "Common/NestingGuard.h"
#include "Filters/FilterReader.h"
#include "SDF/Indirect.h"
#include "SDF/Name.h"
#include "SDF/Number.h"
#include "SDF/Security/SecurityHandler.h"

namespace vnx::SDF {
namespace {

/// Whatever could be read can be written, also after it was put into something else.
constexpr int e_max_depth = 2 * Common::Limits::e_max_nesting;

constexpr auto is_plain_in_name = [] {
    std::array<bool, 256> plain{};
    for (char c = '!'; c <= '~'; ++c)
        plain[c] = std::string_view("#%()/<>[]{}").find(c) == std::string_view::npos;
    return plain;
}();

/// What follows the backslash; 0 for a byte that has no such form.
constexpr auto escape_letters = [] {
    std::array<char, 256> letters{};
    constexpr std::string_view escaped = "\b\t\n\f\r()\\", written = "btnfr()\\";
    for (size_t i = 0; i < escaped.size(); ++i)
        letters[escaped[i]] = written[i];
    return letters;
}();

}  // namespace

ObjId ObjStyle::GetId(const Indirect& record) const {
    const uint32_t obj_num = record.GetObjNum();
    if (numbers.empty())
        return {obj_num, record.GetGenNum()};
    return {obj_num < numbers.size() ? numbers[obj_num] : 0, 0};
}

void Obj::Write(Filters::FilterWriter& writer) const { ObjWriter(writer).Write(*this); }

void ObjWriter::Write(const Obj& obj) {
    if (obj.IsIndirect())
        return WriteReference(static_cast<const Indirect&>(obj));
    switch (obj.GetType()) {
        case Obj::e_null:
            return m_out.WriteString("null");
        case Obj::e_bool:
            return m_out.WriteString(obj.GetBool() ? "true" : "false");
        case Obj::e_number:
            return m_out.WriteString(Common::DoubleToAscii(obj.GetNumber(), obj.As<Number>()->GetDigits()));
        case Obj::e_name:
            return WriteName(static_cast<const Name&>(obj).GetText());
        case Obj::e_string:
            return WriteString(obj.GetBytes());
        case Obj::e_dict:
            return WriteDict(obj);
        case Obj::e_array:
            return WriteArray(obj);
        case Obj::e_stream:
            return WriteStream(obj);
    }
}

void ObjWriter::WriteReference(const Indirect& record) {
    if (&record == m_style.direct_list)
        return WriteArray(record);
    const ObjId id = m_style.GetId(record);
    if (id.num == 0)
        return m_out.WriteString("null");
    m_out.WriteInt(id.num);
    m_out.WriteUChar(' ');
    m_out.WriteInt(id.gen);
    m_out.WriteString(" R");
}

void ObjWriter::WriteName(std::string_view name) {
    m_out.WriteUChar('/');
    for (const uint8_t byte : name) {
        if (is_plain_in_name[byte]) {
            m_out.WriteUChar(byte);
        } else {
            m_out.WriteUChar('#');
            m_out.WriteHex(&byte, 1);
        }
    }
}

void ObjWriter::WriteString(std::span<const uint8_t> bytes) {
    if (!mp_handler) {
        // LibreOffice misses the end of a text whose last letter is a backslash, and then can't sign the file.
        const bool is_misread = !bytes.empty() && bytes.back() == '\\';
        return m_style.has_hex_strings || is_misread ? WriteHexString(bytes) : WriteLiteral(bytes);
    }
    std::vector<uint8_t> encrypted(bytes.begin(), bytes.end());
    mp_handler->EncryptString(encrypted, m_id.num, m_id.gen);
    WriteHexString(encrypted);
}

void ObjWriter::WriteHexString(std::span<const uint8_t> bytes) {
    m_out.WriteUChar('<');
    m_out.WriteHex(bytes.data(), bytes.size());
    m_out.WriteUChar('>');
}

void ObjWriter::WriteLiteral(std::span<const uint8_t> bytes) {
    m_out.WriteUChar('(');
    for (const uint8_t byte : bytes) {
        if (const char letter = escape_letters[byte]) {
            m_out.WriteUChar('\\');
            m_out.WriteUChar(letter);
        } else if (byte >= ' ' && byte <= '~') {
            m_out.WriteUChar(byte);
        } else {
            m_out.WriteUChar('\\');
            for (const int shift : {6, 3, 0})
                m_out.WriteUChar('0' + (byte >> shift & 7));
        }
    }
    m_out.WriteUChar(')');
}

void ObjWriter::WriteArray(const Obj& array) {
    constexpr size_t e_elements_per_line = 50;
    const Common::NestingGuard guard(m_depth, e_max_depth);
    const std::span<Obj* const> elements = array.Elements();
    m_out.WriteUChar('[');
    for (size_t i = 0; i < elements.size(); ++i) {
        if (i > 0)
            m_out.WriteUChar(i > 1 && i % e_elements_per_line == 1 ? '\n' : ' ');
        Write(*elements[i]);
    }
    m_out.WriteUChar(']');
}

void ObjWriter::WriteEntry(std::string_view key, const Obj& value) {
    WriteName(key);
    m_out.WriteUChar(' ');
    Write(value);
}

void ObjWriter::WriteDict(const Obj& dict) {
    const Common::NestingGuard guard(m_depth, e_max_depth);
    // A signature is made after encryption, and never encrypted itself. Comments are, whatever entries they have.
    const bool is_signature = mp_handler && dict.HasKey("ByteRange") && !dict.HasKey("Subtype");
    const Obj* signature = is_signature ? dict.FindString("Contents") : nullptr;
    m_out.WriteString("<<");
    for (auto [key, value] : dict.Entries()) {
        if (value == signature && !value->IsIndirect()) {
            m_out.WriteString("/Contents ");
            WriteHexString(value->GetBytes());
        } else {
            WriteEntry(key->GetNameView(), *value);
        }
    }
    m_out.WriteString(">>");
}

void ObjWriter::BeginStream(const Obj& dict, uint64_t length) {
    const Obj* stated = dict.FindObj("Length", Obj::e_number);
    // Direct: LibreOffice, when it signs, looks for the number in no object stream.
    const bool is_stated_right = stated && !stated->IsIndirect() && stated->GetNumber() == static_cast<double>(length);
    m_out.WriteString("<<");
    for (auto [key, value] : dict.Entries())
        if (is_stated_right || key->GetNameView() != "Length")
            WriteEntry(key->GetNameView(), *value);
    if (!is_stated_right) {
        m_out.WriteString("/Length ");
        m_out.WriteInt(length);
    }
    m_out.WriteString(">>\rstream\n");
}

void ObjWriter::EndStream() { m_out.WriteString("\nendstream"); }

void ObjWriter::WriteStream(const Obj& stream) {
    const std::vector<uint8_t> data = Filters::ReadAll(*stream.GetRawStream(true));
    BeginStream(stream, data.size());
    m_out.WriteBuffer(data);
    EndStream();
}

}  // namespace vnx::SDF
