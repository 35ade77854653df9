#pragma once

#include <string>

#include "SDF/Obj.h"

namespace vnx::SDF {

/// A string: any bytes. They are held in the clear once the document's password is known.
class VNX_API Str : public Obj {
public:
    static constexpr Type e_type = e_string;

    explicit Str(std::string_view bytes) : Obj(e_string), m_bytes(bytes) {}
    explicit Str(const char* text) : Str(std::string_view(text)) {}
    explicit Str(const std::string& bytes) : Str(std::string_view(bytes)) {}
    Str(const uint8_t* bytes, size_t size);
    /// A PDF text string: PDFDocEncoding if that can hold the text, else UTF-16.
    explicit Str(const UString& text);

    static Obj* CreateIndirect(SDFDoc* doc, const uint8_t* bytes, size_t size);
    static Obj* CreateIndirect(SDFDoc* doc, const UString& text);

private:
    friend class StringDecrypter;
    friend class Obj;
    friend class Parser;

    bool m_is_as_in_file = false;  ///< Not decrypted yet, should the file turn out to be encrypted.
    std::string m_bytes;
};

}  // namespace vnx::SDF
