#include "SDF/Security/DefaultSecurityHandler.h"

namespace vnx::SDF {
namespace {

/// Files state /Length in bytes, or state one where the algorithm has no choice.
int MendKeyLength(int key_len, int enc_code) {
    if (enc_code == 1 || enc_code == 4 || enc_code == 5)
        return 40;  // as if there were none
    return key_len >= 5 && key_len <= 16 ? key_len * 8 : key_len;
}

}  // namespace

DefaultSecurityHandler::DefaultSecurityHandler(const char* name, int key_len, int enc_code)
    : StdSecurityHandler(MendKeyLength(key_len, enc_code), enc_code, name) {}

DefaultSecurityHandler::DefaultSecurityHandler(const char* password, int length, int key_len, int enc_code)
    : StdSecurityHandler(MendKeyLength(key_len, enc_code), enc_code) {
    if (password)
        m_stored_password = length < 1 ? std::string(password) : std::string(password, length);
    InitPassword(m_stored_password.data(), m_stored_password.size());
}

bool DefaultSecurityHandler::GetAuthorizationData(Permission req_opr) {
    if (req_opr != e_doc_open)
        return false;  // trying the password again would undo ChangeUserPassword
    InitPassword(m_stored_password.data(), m_stored_password.size());
    return !m_stored_password.empty();
}

}  // namespace vnx::SDF
