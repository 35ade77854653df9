// Decodes any bytes as fax data of any kind.

#include "Decoding.h"
#include "Filters/CCITTFaxDecode.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx::Filters;
    const Decoding input(data, size);
    // One byte serves twice: its low four bits are switches, its top three a shift. With 0x45 the
    // shift is 2, so a parameter of 100 becomes 400.
    const int flags = input.Parameter(0);
    return input.Run<CCITTFaxDecode>(input.Source(), input.Parameter(1) % 3 - 1, flags & 1, flags & 2,
                                     input.Parameter(2) << (flags >> 5), input.Parameter(3), flags & 4, flags & 8,
                                     input.Parameter(4));
}
