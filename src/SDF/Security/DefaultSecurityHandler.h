#pragma once

#include <string>

#include "SDF/Security/StdSecurityHandler.h"

namespace vnx::SDF {

/// The standard handler as the registry makes it: it tries the one password that it was given.
class VNX_API DefaultSecurityHandler : public StdSecurityHandler {
public:
    /// With the empty password.
    DefaultSecurityHandler(const char* name, int key_len, int enc_code);
    /// A `length` below 1: the password ends at its NUL.
    DefaultSecurityHandler(const char* password, int length, int key_len, int enc_code);

    bool GetAuthorizationData(Permission req_opr) override;

private:
    std::string m_stored_password;
};

}  // namespace vnx::SDF
