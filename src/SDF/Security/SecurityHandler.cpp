#include "SDF/Security/SecurityHandler.h"

#include "SDF/Obj.h"

namespace vnx::SDF {
namespace {

Obj* FirstOf(Obj* value_or_array) {
    if (!value_or_array || !value_or_array->IsArray())
        return value_or_array;
    return value_or_array->Size() > 0 ? value_or_array->GetAt(0) : nullptr;
}

bool HasIdentityCryptFilter(Obj& stream) {
    const Obj* filter = FirstOf(stream.FindObj("Filter"));  // a crypt filter must come first
    if (!filter || !filter->IsName("Crypt"))
        return false;
    const Obj* parameters = FirstOf(stream.FindObj("DecodeParms"));
    return !parameters || parameters->FindName("Name", "Identity") == "Identity";
}

}  // namespace

SecurityHandler::SecurityHandler(int key_len, int enc_code, std::string name)
    : m_name(std::move(name)), m_algorithm_id(enc_code), m_key_len(static_cast<int>((int64_t{key_len} + 7) / 8)) {}

SecurityHandler::~SecurityHandler() = default;

bool SecurityHandler::GetPermission(Permission p) {
    constexpr int e_attempts = 3;
    if (Authorize(p))
        return true;
    for (int attempt = 0; attempt < e_attempts && GetAuthorizationData(p); ++attempt) {
        if (Authorize(p))
            return true;
        AuthorizeFailed();
    }
    return false;
}

bool IsStoredInClear(Obj& stream, const SecurityHandler& handler) {
    const std::string_view type = stream.FindName("Type");
    return type == "XRef" || (type == "Metadata" && !handler.EncryptsMetadata()) || HasIdentityCryptFilter(stream);
}

}  // namespace vnx::SDF
