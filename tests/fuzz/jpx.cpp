// Decodes any bytes as JPEG 2000, for any colour space and at any resolution.

#include "Decoding.h"
#include "Filters/JPXDecode.h"

using namespace vnx::Filters;

namespace {

struct ReducedJPXDecode : JPXDecode {
    // The remainder less one gives -1 to 5, so a parameter of 6 gives 5. The shift takes the top
    // two bits of a byte: 0, 64, 128 and 192 give 8, 4, 2 and 1.
    explicit ReducedJPXDecode(const Decoding& input)
        : JPXDecode(input.Source(), input.Parameter(1) % 7 - 1, input.Parameter(0) & 1, 8 >> (input.Parameter(0) >> 6),
                    input.Parameter(0) & 2) {
        int width = 0, height = 0, components = 0, bits = 0;
        // Zero levels leave the full size. Otherwise the dimensions must be read first, because
        // Reduce takes them along with the levels.
        if (const int levels = input.Parameter(2) % 4; levels > 0)
            if (ReadImageParams(*input.Source(), width, height, components, bits))
                Reduce(width, height, levels);
    }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const Decoding input(data, size);
    return input.Run<ReducedJPXDecode>(input);
}
