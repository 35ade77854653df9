// Decodes any bytes as JBIG2 segments, and perhaps also as their own globals.

#include "Decoding.h"
#include "Filters/JBIG2Decode.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx::Filters;
    const Decoding input(data, size);
    return input.Run<JBIG2Decode>(input.Source(), input.Parameter(0) & 1 ? input.Source() : nullptr, input.Parameter(1),
                                  input.Parameter(2));
}
