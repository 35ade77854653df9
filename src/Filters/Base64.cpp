#include "Filters/Base64.h"

#include "Common/ByteSpan.h"
#include "Filters/Base64Decode.h"
#include "Filters/Base64Encode.h"
#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"

namespace vnx::Filters {

std::string EncodeBase64(std::span<const uint8_t> bytes, int line_length) {
    auto text = std::make_unique<MemoryFilter>(bytes.size() / 3 * 4 + 4);
    const MemoryFilter& result = *text;
    Base64Encode encoder(std::move(text), line_length);
    FilterWriter writer(encoder);
    writer.WriteBuffer(bytes);
    writer.FlushAll();
    return Common::ToStdString(result.GetData());
}

std::vector<uint8_t> DecodeBase64(std::string_view text) {
    Base64Decode decoder(std::make_unique<MemoryFilter>(Common::AsBytes(text)));
    return ReadAll(decoder);
}

}  // namespace vnx::Filters
