#include "Filters/AESDecryptFilter.h"

#include <algorithm>

namespace vnx::Filters {

using Common::AesCbc;
using Common::e_aes_block_size;

AESDecryptFilter::AESDecryptFilter(std::unique_ptr<Filter> source, std::span<const uint8_t> key)
    : ReadingFilter(std::move(source)),
      m_cipher(AesCbc::e_decrypt, key, ReadIV()),
      m_has_next_block(m_source.Read(m_next_block) == e_aes_block_size) {}

Common::AesBlock AESDecryptFilter::ReadIV() {
    Common::AesBlock iv{};
    m_source.Read(iv);
    return iv;
}

size_t AESDecryptFilter::Process() {
    if (!m_has_next_block)
        return 0;
    std::ranges::copy(m_next_block, Buffer().begin());
    const size_t size = e_aes_block_size + m_source.Read(Buffer().subspan(e_aes_block_size));
    m_has_next_block = m_source.Read(m_next_block) == e_aes_block_size;

    const std::span<uint8_t> blocks = Buffer().first(size - size % e_aes_block_size);
    m_cipher.Process(blocks);
    return blocks.size() - (m_has_next_block ? 0 : Common::FindAesPadding(blocks));
}

}  // namespace vnx::Filters
