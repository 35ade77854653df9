/*
 * Holds the out-of-line parts of BitStreamReader: the limit on the sample width, and the failure
 * at the end of the data, which drops leftover bits before it throws.
 */
#include "Filters/BitStream.h"

#include "Common/Exception.h"

namespace vnx::Filters {
namespace {

constexpr const char* e_bad_sample = "BitsPerSample per sample is not valid.";

}  // namespace

void BitStreamReader::SetBitsPerSample(int bits_per_sample) {
    VNX_CHECK(bits_per_sample >= 0 && bits_per_sample <= 32, e_bad_sample);
    m_width = bits_per_sample;
}

void BitStreamReader::FailAtEnd() {
    m_bit_count = 0;
    VNX_THROW(e_bad_sample);
}

}  // namespace vnx::Filters
