#include "Filters/JBIG2/GenericRegion.h"

#include "Common/Damage.h"
#include "Filters/CCITTFaxDecode.h"
#include "Filters/MemoryFilter.h"

namespace vnx::Filters::JBIG2 {
namespace {

/// The pixels of one row that are in a context.
struct Stretch {
    int first, last;

    constexpr int Size() const { return last - first + 1; }
    constexpr unsigned Mask() const { return (1 << Size()) - 1; }
};

/// With its adaptive pixels in their usual places. The context is these pixels in reading order.
struct Template {
    Stretch two_above, above, left;
    unsigned repeat_context;
    std::array<Offset, 12> adaptive;
    size_t adaptive_count;

    constexpr int Size() const { return two_above.Size() + above.Size() + left.Size(); }
    constexpr int BitOf(Offset pixel) const {
        if (pixel.y == 0)
            return left.last - pixel.x;
        return left.Size() + (pixel.y == -1 ? above.last - pixel.x : above.Size() + two_above.last - pixel.x);
    }
};

// clang-format off
constexpr Template templates[] = {
    {{-2, 2},  {-3, 3}, {-4, -1}, 0x9B25, {{{3, -1}, {-3, -1}, {2, -2}, {-2, -2}}}, 4},
    {{-1, 2},  {-2, 3}, {-3, -1}, 0x0795, {{{3, -1}}}, 1},
    {{-1, 1},  {-2, 2}, {-2, -1}, 0x00E5, {{{2, -1}}}, 1},
    {{0, -1},  {-3, 2}, {-4, -1}, 0x0195, {{{2, -1}}}, 1},
    {{-2, 2},  {-3, 3}, {-4, -1}, 0x9B25,
     {{{-2, 0}, {0, -2}, {-2, -1}, {-1, -2}, {1, -2}, {2, -1}, {-3, 0}, {-4, 0}, {2, -2}, {3, -1}, {-2, -2}, {-3, -1}}},
     12},
};
// clang-format on

/// Calls `decide(context, x)` for each pixel of a row, unless `skip_blank()` has passed over eight white ones in
/// white surroundings. `blank`: a white row.
template <size_t number, class Decide, class SkipBlank>
void DecodeRow(Bitmap& bitmap, int y, const uint8_t* blank, Decide decide, SkipBlank skip_blank) {
    constexpr Template shape = templates[number];
    const uint8_t* const above = y >= 1 ? bitmap.Row(y - 1).data() : blank;
    const uint8_t* const two_above = y >= 2 ? bitmap.Row(y - 2).data() : blank;
    uint8_t* const row = bitmap.Row(y).data();

    // The windows over the rows above hold the previous byte, this one and the next.
    uint32_t window_1 = above[0], window_2 = two_above[0], left = 0;
    for (int x = 0, width = bitmap.GetWidth(); x < width; x += 8) {
        window_1 = window_1 << 8 | above[x / 8 + 1];
        window_2 = window_2 << 8 | two_above[x / 8 + 1];
        const int count = std::min(width - x, 8);
        if (((window_1 | window_2) & 0x07FFE0) == 0 && (left & 15) == 0 && count == 8 && skip_blank())
            continue;
        for (int k = 0; k < count; ++k) {
            const unsigned context = (window_2 >> (15 - k - shape.two_above.last) & shape.two_above.Mask())
                                         << (shape.above.Size() + shape.left.Size()) |
                                     (window_1 >> (15 - k - shape.above.last) & shape.above.Mask())
                                         << shape.left.Size() |
                                     (left & shape.left.Mask());
            left = left << 1 | decide(context, x + k);
        }
        row[x / 8] = static_cast<uint8_t>(left << (8 - count));
    }
}

template <size_t number>
void DecodeRows(GenericCoding& coding, ArithmeticDecoder& shared_decoder, Bitmap& bitmap, const Bitmap* skipped) {
    static constexpr Template shape = templates[number];
    const bool is_plain = !skipped && std::equal(shape.adaptive.begin(), shape.adaptive.begin() + shape.adaptive_count,
                                                 coding.adaptive.begin());
    const std::vector<uint8_t> blank(bitmap.GetWidth() / 8 + 2);
    Context* const contexts = coding.contexts.data();
    ArithmeticDecoder decoder = shared_decoder;  // a local stays in registers

    bool repeats = false;
    for (int y = 0; y < bitmap.GetHeight(); ++y) {
        const auto decide_plain = [&](unsigned context, int) { return decoder.DecodeBit(contexts[context]); };
        const auto decide_any = [&](unsigned context, int x) -> unsigned {
            for (size_t i = 0; i < shape.adaptive_count; ++i) {
                const int bit = shape.BitOf(shape.adaptive[i]);
                context = (context & ~(1 << bit)) | bitmap.Get(x + coding.adaptive[i].x, y + coding.adaptive[i].y)
                                                        << bit;
            }
            const bool is_black = !(skipped && skipped->Get(x, y)) && decoder.DecodeBit(contexts[context]);
            if (is_black)
                bitmap.SetBlack(x, y);  // at once: it may be the next one's adaptive pixel
            return is_black;
        };

        if (coding.marks_repeated_rows)
            repeats ^= decoder.DecodeBit(contexts[shape.repeat_context]);
        if (repeats && y > 0)
            std::ranges::copy(bitmap.Row(y - 1), bitmap.Row(y).begin());
        else if (!repeats && is_plain)
            DecodeRow<number>(bitmap, y, blank.data(), decide_plain,
                              [&] { return decoder.SkipEightZeros(contexts[0]); });
        else if (!repeats)
            DecodeRow<number>(bitmap, y, blank.data(), decide_any, [] { return false; });
    }
    shared_decoder = decoder;
}

void ReadOffsets(BitInput& input, std::span<Offset> offsets) {
    for (Offset& offset : offsets)
        offset = {input.ReadSigned(8), input.ReadSigned(8)};
}

/// Three pixels of a row, moving to the right.
class Window {
public:
    /// Just before the one that has (x, y) in its middle.
    Window(const Bitmap& bitmap, int64_t x, int64_t y)
        : m_bitmap(bitmap), m_x(x), m_y(y), m_pixels(bitmap.Get(x - 1, y) << 1 | bitmap.Get(x, y)) {}

    unsigned Next() { return m_pixels = (m_pixels << 1 | m_bitmap.Get(++m_x, m_y)) & 7; }

private:
    const Bitmap& m_bitmap;
    int64_t m_x, m_y;
    unsigned m_pixels;
};

}  // namespace

GenericCoding::GenericCoding(unsigned template_number)
    : number(template_number), adaptive(templates[number].adaptive), contexts(size_t{1} << templates[number].Size()) {}

void GenericCoding::ReadAdaptivePixels(BitInput& input) {
    ReadOffsets(input, std::span(adaptive).first(templates[number].adaptive_count));
}

void GenericCoding::Decode(ArithmeticDecoder& decoder, Bitmap& bitmap, const Bitmap* skipped) {
    constexpr std::array decoders = {DecodeRows<0>, DecodeRows<1>, DecodeRows<2>, DecodeRows<3>,
                                     DecodeRows<e_extended_template>};
    decoders[number](*this, decoder, bitmap, skipped);
}

void RefinementCoding::ReadAdaptivePixels(BitInput& input) {
    if (number == 0)
        ReadOffsets(input, adaptive);
}

void RefinementCoding::Decode(ArithmeticDecoder& decoder, const Bitmap& reference, int64_t dx, int64_t dy,
                              Bitmap& bitmap) {
    constexpr unsigned only_the_middle = 0b010;  // the context for the mark of a row
    bool is_typical = false;
    for (int y = 0; y < bitmap.GetHeight(); ++y) {
        if (marks_typical_rows)
            is_typical ^= decoder.DecodeBit(contexts[only_the_middle]);
        Window own_row(bitmap, 0, y - 1), upper_row(reference, -dx, y - dy - 1), middle_row(reference, -dx, y - dy),
            lower_row(reference, -dx, y - dy + 1);
        unsigned pixel = 0;
        for (int x = 0; x < bitmap.GetWidth(); ++x) {
            unsigned own = own_row.Next(), upper = upper_row.Next(), lower = lower_row.Next();
            const unsigned middle = middle_row.Next();
            if (is_typical && (middle == 0 || middle == 7) && upper == middle && lower == middle) {
                pixel = middle & 1;
            } else {
                if (number == 0) {
                    own = (own & 3) | bitmap.Get(x + adaptive[0].x, y + adaptive[0].y) << 2;
                    upper = (upper & 3) | reference.Get(x - dx + adaptive[1].x, y - dy + adaptive[1].y) << 2;
                } else {
                    upper &= 0b010;
                    lower &= 0b011;
                }
                pixel = decoder.DecodeBit(contexts[pixel << 12 | own << 9 | upper << 6 | lower << 3 | middle]);
            }
            if (pixel)
                bitmap.SetBlack(x, y);
        }
    }
}

size_t DecodeMMR(std::span<const uint8_t> data, Bitmap& bitmap) {
    if (bitmap.GetWidth() == 0)
        return 0;
    CCITTFaxDecode decoder(std::make_unique<MemoryFilter>(data), -1, false, false, bitmap.GetWidth(), 0, true, true);
    FilterReader rows(decoder);
    for (int y = 0; y < bitmap.GetHeight(); ++y)
        rows.Read(bitmap.Row(y));
    Common::SurviveDamage([&] { rows.Peek(); });  // perhaps no end-of-block code follows, and no row either
    return decoder.ReleaseAttachedFilter()->Tell();
}

}  // namespace vnx::Filters::JBIG2
