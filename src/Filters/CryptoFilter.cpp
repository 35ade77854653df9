/*
 * Applies RC4 in place to what it reads. The constructor sets up m_state from the key, and the
 * state carries the keystream on from one Process to the next.
 */
#include "Filters/CryptoFilter.h"

namespace vnx::Filters {

CryptoFilter::CryptoFilter(std::unique_ptr<Filter> source, std::span<const uint8_t> key)
    : ReadingFilter(std::move(source)) {
    Common::RC4Init(m_state, key);
}

size_t CryptoFilter::Process() {
    const size_t size = m_source.Read(Buffer());
    Common::RC4Crypt(m_state, Buffer().data(), Buffer().data(), size);
    return size;
}

}  // namespace vnx::Filters
