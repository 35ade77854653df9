#include "SDF/Str.h"

#include "Common/Exception.h"
#include "Common/UString.h"

namespace vnx::SDF {

Str::Str(const uint8_t* bytes, size_t size) : Obj(e_string) {
    VNX_CHECK(bytes || size == 0, "The text is null");
    m_bytes.assign(reinterpret_cast<const char*>(bytes), size);
}

Str::Str(const UString& text) : Obj(e_string), m_bytes(text.ConvertToPDFText()) {}

}  // namespace vnx::SDF
