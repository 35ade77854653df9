// Decodes any bytes as JPEG.

#include "Decoding.h"
#include "Filters/DCTDecode.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx::Filters;
    const Decoding input(data, size);
    // The first parameter becomes -1, 0 or 1, the second stays between 0 and 255.
    return input.Run<DCTDecode>(input.Source(), input.Parameter(0) % 3 - 1, input.Parameter(1));
}
