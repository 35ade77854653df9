// Reads any bytes as the hint tables of a linearized file, whose parameters are the first of them.

#include "Common/Exception.h"
#include "PDF/Download/PDFLinearHandler.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using vnx::PDF::Download::FileRange;
    using vnx::PDF::Download::PDFLinearHandler;
    constexpr size_t e_parameter_count = 10;
    if (size < e_parameter_count)
        return 0;
    // A byte shifted by 0 to 11 bits: 3 and 14 give 3 << 2, a file of 12 bytes. Small lengths make
    // it likely that ranges from the tables reach past the end.
    const uint64_t length = uint64_t{data[0]} << data[1] % 12;
    const PDFLinearHandler::Parameters parameters{
        length, data[2], data[3], {data[4],               data[5]},
           {uint64_t{data[5]} * 4, data[6]}
    };
    try {
        const PDFLinearHandler handler(parameters, {data + e_parameter_count, size - e_parameter_count},
                                       {data[6], data[7], data[8], data[9]});
        const auto check = [length](const FileRange& range) {
            // Compares without adding offset and length, whose sum could overflow and look small.
            // With a length of 100, a range at 90 may have at most 10 bytes.
            if (range.offset > length || range.length > length - range.offset)
                __builtin_trap();
        };
        check(handler.GetOutlineRange());
        check(handler.GetNamedDestsRange());
        // Begins one before the first page and ends one after the last, as numbers out of range
        // must give valid ranges too.
        for (int page_num = 0; page_num <= handler.GetPageCount() + 1; ++page_num) {
            handler.GetPageObjNum(page_num);
            handler.GetThumbObjNum(page_num);
            check(handler.GetThumbRange(page_num));
            for (const FileRange& range : handler.GetPageRanges(page_num))
                check(range);
        }
    } catch (const vnx::Common::Exception&) {
    }
    return 0;
}
