#include "SDF/Security/SecurityHandler.h"

namespace vnx::SDF {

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

}  // namespace vnx::SDF
