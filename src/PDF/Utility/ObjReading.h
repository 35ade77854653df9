#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "SDF/Obj.h"

namespace vnx::PDF {

/// `fallback` unless `array` is an array with a number there. It may be null.
double NumberAt(const SDF::Obj* array, size_t index, double fallback);

/// Every element; throws for one that is no number.
std::vector<double> ReadNumbers(const SDF::Obj& array);

/// The first elements; throws if there are too few.
template <size_t count>
std::array<double, count> ReadNumbers(const SDF::Obj& array) {
    std::array<double, count> numbers;
    for (size_t i = 0; i < count; ++i)
        numbers[i] = array.GetAt(i)->GetNumber();
    return numbers;
}

/// The same for an entry that may be missing, or be no array of that length.
template <size_t count>
std::array<double, count> ReadNumbers(const SDF::Obj& dict, SDF::DictKey key,
                                      const std::array<double, count>& fallback) {
    const SDF::Obj* array = dict.FindArray(key);
    return array && array->Size() >= count ? ReadNumbers<count>(*array) : fallback;
}

/// The decoded data of a stream, up to `max_bytes`. Memory grows with what really comes.
std::vector<uint8_t> ReadBytes(const SDF::Obj& stream, size_t max_bytes);

/// How many colour spaces and functions this thread is building inside each other.
int& ResourceDepth();

}  // namespace vnx::PDF
