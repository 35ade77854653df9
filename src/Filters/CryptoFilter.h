/*
 * Declares the RC4 filter; one class serves both directions because RC4 combines data and
 * keystream by XOR, which undoes itself.
 */
#pragma once

#include "Crypto/RC4.h"
#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Encrypts or decrypts with RC4.
class CryptoFilter : public ReadingFilter {
public:
    CryptoFilter(std::unique_ptr<Filter> source, std::span<const uint8_t> key);

    const char* GetName() const override { return "CryptoFilter"; }
    // RC4 keeps the length, so the figure holds for the attached filter too.
    void SetStreamLength(uint64_t bytes) override { mp_attached->SetStreamLength(bytes); }

private:
    size_t Process() override;

    Common::RC4State m_state;
};

}  // namespace vnx::Filters
