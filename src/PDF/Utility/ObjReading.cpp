#include "PDF/Utility/ObjReading.h"

#include <algorithm>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Filters/Filter.h"

namespace vnx::PDF {

double NumberAt(const SDF::Obj* array, size_t index, double fallback) {
    const bool is_given = array && array->IsArray() && index < array->Size() && array->GetAt(index)->IsNumber();
    return is_given ? array->GetAt(index)->GetNumber() : fallback;
}

std::vector<double> ReadNumbers(const SDF::Obj& array) {
    std::vector<double> numbers;
    numbers.reserve(array.Size());
    for (const SDF::Obj* element : array.Elements())
        numbers.push_back(element->GetNumber());
    return numbers;
}

std::vector<uint8_t> ReadBytes(const SDF::Obj& stream, size_t max_bytes) {
    const auto source = stream.GetDecodedStream();
    std::vector<uint8_t> bytes;
    while (bytes.size() < max_bytes) {
        const size_t count = std::min(source->Size(), max_bytes - bytes.size());
        if (count == 0)
            break;
        VNX_CHECK(bytes.size() + count <= Common::Limits::max_stream_bytes, "Stream is too large");
        const uint8_t* window = source->Begin();
        bytes.insert(bytes.end(), window, window + count);
        source->Consume(count);
    }
    return bytes;
}

int& ResourceDepth() {
    thread_local int depth = 0;
    return depth;
}

}  // namespace vnx::PDF
