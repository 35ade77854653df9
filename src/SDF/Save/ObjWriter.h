#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "Filters/FilterWriter.h"
#include "SDF/Obj.h"

namespace vnx::SDF {

class SecurityHandler;

/// The number and generation under which an object is written.
struct ObjId {
    uint32_t num = 0;
    uint16_t gen = 0;
};

/// How the objects of one file are spelled.
struct ObjStyle {
    bool has_hex_strings = false;
    /// The number in the file for each of the document's, all with generation 0. Empty: they keep their own.
    std::span<const uint32_t> numbers;
    /// An array that is written in place of each reference to it; null for none.
    const Obj* direct_list = nullptr;

    /// Number 0 for what the file doesn't hold.
    ObjId GetId(const Indirect& record) const;
};

/// Writes objects in PDF syntax.
class ObjWriter {
public:
    /// With a handler, strings are encrypted as those of the indirect object `id`.
    explicit ObjWriter(Filters::FilterWriter& out, const ObjStyle& style = {}, SecurityHandler* handler = nullptr,
                       ObjId id = {})
        : m_out(out), m_style(style), mp_handler(handler), m_id(id) {}

    /// A reference is written as a reference, a stream with its data decrypted.
    void Write(const Obj& obj);
    void WriteName(std::string_view name);
    /// The key, a space and the value.
    void WriteEntry(std::string_view key, const Obj& value);
    void WriteHexString(std::span<const uint8_t> bytes);
    /// All of a stream that comes before its data, of which there will be `length` bytes.
    void BeginStream(const Obj& dict, uint64_t length);
    void EndStream();

private:
    void WriteReference(const Indirect& record);
    void WriteString(std::span<const uint8_t> bytes);
    void WriteLiteral(std::span<const uint8_t> bytes);
    void WriteArray(const Obj& array);
    void WriteDict(const Obj& dict);
    void WriteStream(const Obj& stream);

    Filters::FilterWriter& m_out;
    ObjStyle m_style;
    SecurityHandler* mp_handler;
    ObjId m_id;
    int m_depth = 0;
};

}  // namespace vnx::SDF
