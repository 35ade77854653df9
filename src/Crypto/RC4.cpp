#include "Crypto/RC4.h"

#include <numeric>
#include <utility>

#include "Common/Exception.h"

namespace vnx::Common {

void RC4Init(RC4State& state, std::span<const uint8_t> key) {
    VNX_CHECK(!key.empty(), "Invalid key length");
    auto& s = state.permutation;
    std::iota(std::begin(s), std::end(s), uint8_t{0});
    uint8_t j = 0;
    for (size_t i = 0, k = 0; i < 256; ++i, k = k + 1 == key.size() ? 0 : k + 1) {
        j += s[i] + key[k];
        std::swap(s[i], s[j]);
    }
    state.i = state.j = 0;
}

void RC4Crypt(RC4State& state, const uint8_t* input, uint8_t* output, size_t length) {
    auto& s = state.permutation;
    uint8_t i = state.i, j = state.j;
    for (size_t n = 0; n < length; ++n) {
        const uint8_t at_i = s[++i];
        j += at_i;
        const uint8_t at_j = s[j];
        s[i] = at_j;
        s[j] = at_i;
        output[n] = input[n] ^ s[uint8_t(at_i + at_j)];
    }
    state.i = i;
    state.j = j;
}

void RC4Crypt(std::span<const uint8_t> key, std::span<uint8_t> message) {
    RC4State state;
    RC4Init(state, key);
    RC4Crypt(state, message.data(), message.data(), message.size());
}

}  // namespace vnx::Common
