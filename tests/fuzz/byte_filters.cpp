// Decodes any bytes with each filter that is not made for images.

#include "Decoding.h"
#include "Filters/ASCII85Decode.h"
#include "Filters/ASCIIHexDecode.h"
#include "Filters/FlateDecode.h"
#include "Filters/LZWDecode.h"
#include "Filters/PNGPredictorDecode.h"
#include "Filters/RunLengthDecode.h"
#include "Filters/TIFFPredictorDecode.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx::Filters;
    // Every filter gets a fresh source over the same bytes, and Run catches its exceptions, so a
    // failure in one doesn't keep the next from running.
    const Decoding input(data, size);
    input.Run<ASCII85Decode>(input.Source());
    input.Run<ASCIIHexDecode>(input.Source());
    input.Run<RunLengthDecode>(input.Source());
    input.Run<FlateDecode>(input.Source(), input.Parameter(0) & 1);
    input.Run<LZWDecode>(input.Source(), input.Parameter(0) & 1);
    // Colors run from 0 to 8 and bits from 0 to 33, so zero and odd depths are tried too. A byte
    // of 40 gives 6 bits.
    const int columns = input.Parameter(1), colors = input.Parameter(2) % 9, bits = input.Parameter(3) % 34;
    input.Run<PNGPredictorDecode>(input.Source(), columns, colors, bits);
    return input.Run<TIFFPredictorDecode>(input.Source(), columns, colors, bits);
}
