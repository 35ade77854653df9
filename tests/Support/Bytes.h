#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <memory>
#include <random>
#include <string>

#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"
#include "Support/Files.h"
#include "Support/Run.h"

namespace vnx::Test {

inline std::string Bytes(std::initializer_list<int> values) { return {values.begin(), values.end()}; }

/// From a text of zeros and ones; blanks are left out.
inline std::string Bits(std::string text) {
    std::erase(text, ' ');
    std::string bytes((text.size() + 7) / 8, 0);
    for (size_t i = 0; i < text.size(); ++i)
        bytes[i / 8] |= (text[i] == '1') << (7 - i % 8);
    return bytes;
}

/// The same for every call; `levels` different values.
inline std::string Noise(size_t size, unsigned levels = 256) {
    std::minstd_rand random;
    std::string bytes(size, 0);
    for (char& byte : bytes)
        byte = static_cast<char>(random() % levels);
    return bytes;
}

inline std::unique_ptr<Filters::Filter> Input(std::string_view bytes) {
    return Filters::MemoryFilter::FromCopy(AsBytes(bytes));
}

inline std::string ReadText(Filters::Filter& input) { return AsText(Filters::ReadAll(input)); }

template <class Decoder, class... Args>
std::string Decoded(std::string_view bytes, Args... args) {
    Decoder decoder(Input(bytes), args...);
    return ReadText(decoder);
}

/// What `write(FilterWriter&)` writes.
template <class Write>
std::string Written(Write write) {
    Filters::MemoryFilter output;
    Filters::FilterWriter writer(output);
    write(writer);
    writer.Flush();
    return AsText(output.GetData());
}

/// What a script prints or passes to `out(bytes)`. It finds `input` in `data`, and has an independent reader and
/// writer of image files in `Image`, `read(bytes)` and `written(image, format, options...)`.
inline std::string Python(std::string_view script, std::string_view input = "") {
    const TempFolder folder;
    const Outcome outcome = RunProgram({"/usr/bin/python3", "-c", R"(
import io, sys
from PIL import Image
data = open(sys.argv[1], 'rb').read()
out = sys.stdout.buffer.write
read = lambda file: Image.open(io.BytesIO(file))
def written(image, format, **options):
    file = io.BytesIO()
    image.save(file, format, **options)
    return file.getvalue()
)" + std::string(script),
                                        folder.Write("input", input)});
    EXPECT_EQ(outcome.status, 0) << outcome.errors;
    return outcome.output;
}

/// The pixels of an image file in one of Pillow's modes, such as "L" or "RGBA".
inline std::string PixelsOf(std::string_view file, const std::string& mode) {
    return Python("out(read(data).convert('" + mode + "').tobytes())", file);
}

}  // namespace vnx::Test
