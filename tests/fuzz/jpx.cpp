// Decodes any bytes as JPEG 2000, for any colour space.

#include "Decoding.h"
#include "Filters/JPXDecode.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx::Filters;
    const Decoding input(data, size);
    const int flags = input.Parameter(0);
    return input.Run<JPXDecode>(input.Source(), input.Parameter(1) % 7 - 1, flags & 1, 8 >> (flags >> 6), flags & 2);
}
