#include "Filters/AESEncryptFilter.h"

#include <algorithm>
#include <utility>

#include "Crypto/Random.h"

namespace vnx::Filters {

using Common::AesCbc;

AESEncryptFilter::AESEncryptFilter(std::unique_ptr<Filter> source, std::span<const uint8_t> key)
    : ReadingFilter(std::move(source)),
      m_iv(Common::RandomBytes<Common::e_aes_block_size>()),
      m_cipher(AesCbc::e_encrypt, key, m_iv) {}

size_t AESEncryptFilter::Process() {
    if (!std::exchange(m_is_iv_written, true)) {
        std::ranges::copy(m_iv, Buffer().begin());
        return m_iv.size();
    }
    if (m_is_finished)
        return 0;
    size_t size = m_source.Read(Buffer());
    m_is_finished = size < Buffer().size();  // the buffer holds whole blocks, so there is room for the padding
    if (m_is_finished) {
        const uint8_t padding = Common::GetAesPaddingFor(size);
        std::fill_n(Buffer().begin() + size, padding, padding);
        size += padding;
    }
    m_cipher.Process(Buffer().first(size));
    return size;
}

}  // namespace vnx::Filters
