#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "Common/Export.h"
#include "SDF/Security/SecurityHandler.h"

namespace vnx::SDF {

struct SecurityDescriptor {
    /// `key_len` counts bits, `enc_code` is /V.
    using CreateSecurityHandler = std::unique_ptr<SecurityHandler> (*)(const char* handler_name, int key_len,
                                                                       int enc_code);
    std::string m_gui_name;
    CreateSecurityHandler m_factory_method = nullptr;
};

/// Knows which handler answers to which /Filter of an encryption dictionary. "Standard" is there from the start.
class VNX_API SecurityManager {
public:
    /// Replaces an earlier entry of that name.
    void RegisterSecurityHandler(const std::string& handler_name, const SecurityDescriptor& descriptor);

    /// Throws for a name that nobody registered.
    std::unique_ptr<SecurityHandler> GetSecurityHandler(const std::string& handler_name, int key_len,
                                                        int enc_code) const;

private:
    friend class SecurityManagerSingleton;
    SecurityManager();

    mutable std::mutex m_mutex;
    std::map<std::string, SecurityDescriptor> m_descriptors;
};

class VNX_API SecurityManagerSingleton {
public:
    static SecurityManager* Instance();
};

}  // namespace vnx::SDF
