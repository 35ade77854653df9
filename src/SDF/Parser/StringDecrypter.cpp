#include "SDF/Parser/StringDecrypter.h"

#include <utility>

#include "SDF/Security/SecurityHandler.h"
#include "SDF/Str.h"

namespace vnx::SDF {

void StringDecrypter::Decrypt(Obj& obj) const {
    if (obj.IsIndirect())
        return;
    if (Str* string = obj.As<Str>()) {
        if (!std::exchange(string->m_is_as_in_file, false))
            return;
        std::vector<uint8_t> bytes(string->m_bytes.begin(), string->m_bytes.end());
        m_handler.DecryptString(bytes, m_obj_num, m_gen_num);
        string->m_bytes.assign(bytes.begin(), bytes.end());
    } else if (obj.IsArray()) {
        for (Obj* element : obj.Elements())
            Decrypt(*element);
    } else if (obj.HasDict()) {
        // A signature stands in the clear. Its dictionary need not have a /Type; a comment's has a /Subtype.
        const bool is_signature = obj.HasKey("ByteRange") && !obj.HasKey("Subtype");
        for (const auto [key, value] : obj.Entries())
            if (!is_signature || !key->IsName("Contents"))
                Decrypt(*value);
    }
}

}  // namespace vnx::SDF
