#include "SDF/Str.h"

#include "Common/UString.h"

namespace vnx::SDF {

Str::Str(const UString& text) : Obj(e_string), m_bytes(text.ConvertToPDFText()) {}

}  // namespace vnx::SDF
