#include "SDF/Security/DefaultSecurityHandler.h"

namespace vnx::SDF {

DefaultSecurityHandler::DefaultSecurityHandler(const char* name, int key_len, int enc_code)
    : StdSecurityHandler(key_len, enc_code, name) {}

DefaultSecurityHandler::DefaultSecurityHandler(const char* password, int length, int key_len, int enc_code)
    : StdSecurityHandler(key_len, enc_code) {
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
