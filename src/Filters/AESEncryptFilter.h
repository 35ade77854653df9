#pragma once

#include "Crypto/AES.h"
#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Delivers a random IV, then its source's bytes, padded and encrypted in CBC mode.
class AESEncryptFilter : public ReadingFilter {
public:
    /// `key` has 16 or 32 bytes.
    AESEncryptFilter(std::unique_ptr<Filter> source, std::span<const uint8_t> key);

    const char* GetName() const override { return "AESEncryptFilter"; }
    void SetStreamLength(uint64_t bytes) override { mp_attached->SetStreamLength(bytes); }

private:
    size_t Process() override;

    const Common::AesBlock m_iv;
    Common::AesCbc m_cipher;
    bool m_is_iv_written = false;
    bool m_is_finished = false;
};

}  // namespace vnx::Filters
