// Compresses any bytes as pixels, in pieces, and checks that they come back.

#include <cstdlib>

#include "Decoding.h"
#include "Filters/FlateDecode.h"
#include "Filters/PixelDeflater.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx::Filters;
    const Decoding input(data, size);
    // For a parameter below 256 the cut stays within the data: 100 bytes and a parameter of 64
    // give pieces of 25 and 75 bytes. Either piece may be empty.
    const size_t cut = size * input.Parameter(0) / 256;
    PixelDeflater deflater(1 + input.Parameter(1) % 8);
    std::vector<uint8_t> packed;
    for (const auto& [piece, is_last] : {
             std::pair(std::span(data, cut), false), {{data + cut, size - cut}, true}
    })
        for (const uint8_t byte : deflater.Compress(piece, is_last))
            packed.push_back(byte);

    FlateDecode decoder(std::make_unique<MemoryFilter>(packed));
    // Equal bytes are not enough: the compressed data must also have a proper end. Aborting makes
    // the fuzzer report the input.
    if (ReadAll(decoder) != std::vector(data, data + size) || decoder.HasEndedEarly())
        std::abort();
    return 0;
}
