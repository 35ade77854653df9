#include "SDF/Security/SignatureRegistry.h"

#include "Common/Exception.h"
#include "SDF/Obj.h"
#include "SDF/Security/SignatureHandler.h"

namespace vnx::SDF {

SignatureRegistry::SignatureRegistry() = default;
SignatureRegistry::~SignatureRegistry() = default;

SignatureHandlerId SignatureRegistry::AddHandler(std::unique_ptr<SignatureHandler> handler) {
    VNX_CHECK(handler, "The signature handler can't be NULL (0)");
    const SignatureHandlerId id = reinterpret_cast<uintptr_t>(handler.get());
    if (m_handlers.contains(id))
        static_cast<void>(handler.release());  // ours already
    else
        m_handlers[id] = std::move(handler);
    return id;
}

std::unique_ptr<SignatureHandler> SignatureRegistry::RemoveHandler(SignatureHandlerId id) {
    // A later handler may get the same address, and must not sign in this one's place.
    std::erase_if(m_waiting, [id](const auto& waiting) { return waiting.second == id; });
    auto entry = m_handlers.extract(id);
    return entry ? std::move(entry.mapped()) : nullptr;
}

SignatureHandler* SignatureRegistry::GetHandler(SignatureHandlerId id) const {
    const auto found = m_handlers.find(id);
    return found == m_handlers.end() ? nullptr : found->second.get();
}

void SignatureRegistry::AddWaiting(Obj* signature, SignatureHandlerId id) { m_waiting[Identity(signature)] = id; }

void SignatureRegistry::RemoveWaiting(const Obj* signature) { m_waiting.erase(Identity(signature)); }

SignatureHandler* SignatureRegistry::FindSigner(const Obj* record) const {
    const auto found = m_waiting.find(record);
    return found == m_waiting.end() ? nullptr : GetHandler(found->second);
}

}  // namespace vnx::SDF
