#include "SDF/Security/CryptHandler.h"

#include <algorithm>

#include "Common/Exception.h"
#include "Crypto/AES.h"
#include "Crypto/MD5.h"
#include "Crypto/RC4.h"
#include "Crypto/Random.h"
#include "Filters/AESDecryptFilter.h"
#include "Filters/AESEncryptFilter.h"
#include "Filters/CryptoFilter.h"

namespace vnx::SDF {

using Common::AesCbc;
using Common::e_aes_block_size;
using Filters::Filter;

namespace {

/// Some writers leave the texts of an encrypted document as they are.
bool IsPlainText(std::span<const uint8_t> bytes) {
    const bool is_utf16 = bytes.size() >= 2 && bytes[0] == 0xFE && bytes[1] == 0xFF;
    return is_utf16 ||
           std::ranges::all_of(bytes, [](uint8_t c) { return (c >= ' ' && c <= '~') || (c >= '\t' && c <= '\r'); });
}

}  // namespace

CryptHandler::Method CryptHandler::FindMethod(std::string_view name) {
    return name == "V2" ? e_V2 : name == "AESV2" ? e_AESV2 : name == "AESV3" ? e_AESV3 : e_None;
}

std::vector<uint8_t> CryptHandler::GetObjectKey(uint32_t obj_num, uint16_t gen_num) const {
    VNX_CHECK(!m_file_key.empty(), "The data is encrypted, and no password was given for it.");
    if (m_method == e_AESV3)
        return m_file_key;
    std::vector<uint8_t> seed = m_file_key;
    seed.insert(seed.end(), {uint8_t(obj_num), uint8_t(obj_num >> 8), uint8_t(obj_num >> 16), uint8_t(gen_num),
                             uint8_t(gen_num >> 8)});
    if (m_method == e_AESV2)
        seed.insert(seed.end(), {'s', 'A', 'l', 'T'});
    const Common::MD5Digest digest = Common::MD5(seed);
    const size_t length = m_method == e_AESV2 ? digest.size() : std::min(seed.size(), digest.size());
    seed.assign(digest.begin(), digest.begin() + length);
    return seed;
}

std::unique_ptr<Filter> CryptHandler::EncryptStream(std::unique_ptr<Filter> source, uint32_t obj_num,
                                                    uint16_t gen_num) const {
    if (IsAES())
        return std::make_unique<Filters::AESEncryptFilter>(std::move(source), GetObjectKey(obj_num, gen_num));
    return DecryptStream(std::move(source), obj_num, gen_num);  // RC4 is its own inverse
}

std::unique_ptr<Filter> CryptHandler::DecryptStream(std::unique_ptr<Filter> source, uint32_t obj_num,
                                                    uint16_t gen_num) const {
    if (m_method == e_None)
        return source;
    if (IsAES())
        return std::make_unique<Filters::AESDecryptFilter>(std::move(source), GetObjectKey(obj_num, gen_num));
    return std::make_unique<Filters::CryptoFilter>(std::move(source), GetObjectKey(obj_num, gen_num));
}

void CryptHandler::EncryptString(std::vector<uint8_t>& bytes, uint32_t obj_num, uint16_t gen_num) const {
    if (!IsAES())
        return DecryptString(bytes, obj_num, gen_num);
    const auto iv = Common::RandomBytes<e_aes_block_size>();
    const uint8_t padding = Common::GetAesPaddingFor(bytes.size());
    bytes.insert(bytes.end(), padding, padding);
    AesCbc(AesCbc::e_encrypt, GetObjectKey(obj_num, gen_num), iv).Process(bytes);
    bytes.insert(bytes.begin(), iv.begin(), iv.end());
}

void CryptHandler::DecryptString(std::vector<uint8_t>& bytes, uint32_t obj_num, uint16_t gen_num) const {
    if (m_method == e_V2)
        Common::RC4Crypt(GetObjectKey(obj_num, gen_num), bytes);
    if (!IsAES())
        return;
    if (bytes.size() == e_aes_block_size && !IsPlainText(bytes))
        return bytes.clear();  // some writers encrypt an empty text as an IV without a block
    if (bytes.size() < 2 * e_aes_block_size)
        return;  // it can't be ciphertext
    Common::AesBlock iv;
    std::copy_n(bytes.begin(), iv.size(), iv.begin());
    bytes.erase(bytes.begin(), bytes.begin() + iv.size());
    bytes.resize(bytes.size() - bytes.size() % e_aes_block_size);
    AesCbc(AesCbc::e_decrypt, GetObjectKey(obj_num, gen_num), iv).Process(bytes);
    bytes.resize(bytes.size() - Common::FindAesPadding(bytes));
}

}  // namespace vnx::SDF
