#pragma once

#include "Filters/JBIG2/ArithmeticDecoder.h"
#include "Filters/JBIG2/BitInput.h"
#include "Filters/JBIG2/Bitmap.h"

/// The three ways to code the pixels of a bitmap. Each fills a bitmap that is white and has its size already.
namespace vnx::Filters::JBIG2 {

/// From the pixel being decoded to one that it is predicted from.
struct Offset {
    int x, y;
    friend bool operator==(const Offset&, const Offset&) = default;
};

/// 6.2: a pixel is predicted from those to its left and above it.
struct GenericCoding {
    /// Template 0 with twelve adaptive pixels.
    static constexpr unsigned e_extended_template = 4;

    explicit GenericCoding(unsigned template_number);
    void ReadAdaptivePixels(BitInput& input);

    /// Pixels that are black in `skipped` aren't coded.
    void Decode(ArithmeticDecoder& decoder, Bitmap& bitmap, const Bitmap* skipped = nullptr);

    unsigned number;
    /// Template 0 has four, and templates 1 to 3 only the first. They start in their usual places.
    std::array<Offset, 12> adaptive;
    bool marks_repeated_rows = false;
    Contexts contexts;
};

/// 6.3: a pixel is also predicted from those around it in a similar bitmap.
struct RefinementCoding {
    explicit RefinementCoding(unsigned template_number) : number(template_number) {}
    void ReadAdaptivePixels(BitInput& input);

    /// The reference has its top left pixel at (dx, dy) of the bitmap.
    void Decode(ArithmeticDecoder& decoder, const Bitmap& reference, int64_t dx, int64_t dy, Bitmap& bitmap);

    unsigned number;
    std::array<Offset, 2> adaptive{};
    bool marks_typical_rows = false;
    Contexts contexts = Contexts(1 << 13);
};

/// 6.2.6: Group 4 fax codes. Returns the number of bytes that they take, with their end-of-block code.
size_t DecodeMMR(std::span<const uint8_t> data, Bitmap& bitmap);

}  // namespace vnx::Filters::JBIG2
