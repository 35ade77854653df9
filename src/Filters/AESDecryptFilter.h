#pragma once

#include "Crypto/AES.h"
#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Undoes `AESEncryptFilter`. Of damaged data it delivers all whole blocks, with their padding if that is wrong.
class AESDecryptFilter : public ReadingFilter {
public:
    /// `key` has 16 or 32 bytes.
    AESDecryptFilter(std::unique_ptr<Filter> source, std::span<const uint8_t> key);

    const char* GetName() const override { return "AESDecryptFilter"; }
    void SetStreamLength(uint64_t bytes) override { mp_attached->SetStreamLength(bytes); }

private:
    size_t Process() override;
    Common::AesBlock ReadIV();

    Common::AesCbc m_cipher;
    Common::AesBlock m_next_block;  ///< Read ahead: only the lack of one tells that a block is the last.
    bool m_has_next_block;
};

}  // namespace vnx::Filters
