#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Common/Export.h"
#include "Common/UString.h"

namespace vnx::SDF {

using SignatureHandlerId = uint64_t;

struct ValidateSignatureResult {
    bool m_is_checked = false;
    bool m_is_valid = false;
    int32_t m_code = 0;
    UString m_message;
};

/// Turns the bytes that a digital signature covers into the signature.
class VNX_API SignatureHandler {
public:
    enum SubFilterType { e_no_sub_filter = 0, e_adbe_pkcs7_detached = 2 };

    virtual ~SignatureHandler() = default;

    /// The /Filter of the signature dictionary.
    virtual UString GetName() const = 0;
    virtual void AppendData(std::span<const uint8_t> data) = 0;
    /// Starts a new signature: forgets what was appended.
    virtual bool Reset() = 0;
    /// A save calls it twice, first over a few bytes, to learn how much room to leave: that much and 64 bytes more.
    virtual std::vector<uint8_t> CreateSignature() = 0;
    virtual ValidateSignatureResult ValidateSignature() = 0;  ///< For the host's own use: a save doesn't call it.
    virtual int GetSubFilterType() const { return e_no_sub_filter; }
};

}  // namespace vnx::SDF
