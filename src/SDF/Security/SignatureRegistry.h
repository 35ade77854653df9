#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "SDF/DocImpl.h"

namespace vnx::SDF {

class Obj;
class SignatureHandler;
using SignatureHandlerId = uint64_t;

/// A document's signature handlers, and the signature dictionaries that its saves fill in.
class VNX_API SignatureRegistry : public DocAttachment {
public:
    SignatureRegistry();
    ~SignatureRegistry() override;

    /// A handler that is registered already keeps its id.
    SignatureHandlerId AddHandler(std::unique_ptr<SignatureHandler> handler);
    /// Null for an unknown id, here and below.
    std::unique_ptr<SignatureHandler> RemoveHandler(SignatureHandlerId id);
    SignatureHandler* GetHandler(SignatureHandlerId id) const;

    /// Every save that writes the indirect dictionary `signature` signs it from now on.
    void AddWaiting(Obj* signature, SignatureHandlerId id);
    void RemoveWaiting(const Obj* signature);
    /// Else whatever gets its number would be signed.
    void BeforeFree(const Indirect& record) override { RemoveWaiting(&record); }
    size_t GetWaitingCount() const { return m_waiting.size(); }
    /// Null when `record` does not wait, or when its handler has been removed.
    SignatureHandler* FindSigner(const Obj* record) const;

private:
    std::map<SignatureHandlerId, std::unique_ptr<SignatureHandler>> m_handlers;
    std::map<const Obj*, SignatureHandlerId> m_waiting;
};

}  // namespace vnx::SDF
