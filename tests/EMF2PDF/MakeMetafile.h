#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "EMF2PDF/MetafileRecord.h"

namespace vnx::Test {

using PDF::EMF::EMR;

inline std::string Words(std::initializer_list<int64_t> values) {
    std::string bytes;
    for (const int64_t value : values)
        for (int shift = 0; shift < 32; shift += 8)
            bytes += static_cast<char>(value >> shift);
    return bytes;
}

inline std::string Record(EMR type, std::initializer_list<int64_t> fields = {}, std::string_view more = "") {
    std::string body = Words(fields) + std::string(more);
    body.resize((body.size() + 3) / 4 * 4);
    return Words({int64_t(type), int64_t(body.size() + 8)}) + body;
}

/// The bytes of a metafile that shows 100 pixels square of its device, from the given ones on. It has room for 9
/// objects.
inline std::string MakeMetafile(const std::string& records, int left = 0, int top = 0) {
    const std::string end = Record(EMR::END, {0, 0, 20});
    const std::string header = Record(EMR::HEADER, {left,
                                                    top,
                                                    left + 99,
                                                    top + 99,
                                                    100 * left,
                                                    100 * top,
                                                    100 * left + 10'000,
                                                    100 * top + 10'000,
                                                    0x464D4520,
                                                    0x10000,
                                                    int64_t(88 + records.size() + end.size()),
                                                    0,
                                                    10,
                                                    0,
                                                    0,
                                                    0,
                                                    1000,
                                                    1000,
                                                    1000,
                                                    1000});
    return header + records + end;
}

}  // namespace vnx::Test
