#include "SDF/Security/SecurityManager.h"

#include "Common/Exception.h"
#include "SDF/Security/DefaultSecurityHandler.h"

namespace vnx::SDF {
namespace {

std::unique_ptr<SecurityHandler> CreateDefaultHandler(const char* name, int key_len, int enc_code) {
    return std::make_unique<DefaultSecurityHandler>(name, key_len, enc_code);
}

}  // namespace

SecurityManager::SecurityManager() { m_descriptors["Standard"] = {"Standard Security", &CreateDefaultHandler}; }

void SecurityManager::RegisterSecurityHandler(const std::string& handler_name, const SecurityDescriptor& descriptor) {
    const std::lock_guard lock(m_mutex);
    m_descriptors[handler_name] = descriptor;
}

std::unique_ptr<SecurityHandler> SecurityManager::GetSecurityHandler(const std::string& handler_name, int key_len,
                                                                     int enc_code) const {
    std::unique_lock lock(m_mutex);
    const auto found = m_descriptors.find(handler_name);
    if (found == m_descriptors.end() || !found->second.m_factory_method)
        VNX_THROW("Requested security handler was not found.");
    const auto create = found->second.m_factory_method;
    lock.unlock();  // a host's factory may register further handlers
    return create(handler_name.c_str(), key_len, enc_code);
}

SecurityManager* SecurityManagerSingleton::Instance() {
    static auto* const instance = new SecurityManager;  // threads may open documents while the process exits
    return instance;
}

}  // namespace vnx::SDF
