/*
 * Paints a row of source pixels onto premultiplied pixels whose last byte is alpha. Coverage is
 * first multiplied into the whole source colour, alpha included, so the blending after it needs no
 * notion of coverage. Four-byte pixels take SSE2 code, four at a time, for source-over and
 * multiply; everything else goes pixel by pixel through `BlendPixels`, with the blend passed in.
 * `AccumulateAlphaRow` follows alpha alone.
 */
#include "PDF/Render/PDFAGG/Compositor/RowBlending.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {
namespace {

// `memcpy` because pixels and covers may lie at any address, where a cast to `uint32_t*` would be
// undefined.
uint32_t Load32(const uint8_t* bytes) {
    uint32_t word;
    std::memcpy(&word, bytes, 4);
    return word;
}

void Store32(uint8_t* bytes, uint32_t word) { std::memcpy(bytes, &word, 4); }
__m128i Load128(const uint8_t* bytes) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes)); }
void Store128(uint8_t* bytes, __m128i value) { _mm_storeu_si128(reinterpret_cast<__m128i*>(bytes), value); }

/// Sixteen products of bytes, or sums of them, in 16 bits each.
struct Products {
    __m128i low, high;

    [[gnu::always_inline]] static Products Of(__m128i a, __m128i b) {
        const __m128i zero = _mm_setzero_si128();
        return {_mm_mullo_epi16(_mm_unpacklo_epi8(a, zero), _mm_unpacklo_epi8(b, zero)),
                _mm_mullo_epi16(_mm_unpackhi_epi8(a, zero), _mm_unpackhi_epi8(b, zero))};
    }
    // Saturates: a sum that passes 65535 stays there instead of wrapping to a dark value.
    [[gnu::always_inline]] Products operator+(const Products& other) const {
        return {_mm_adds_epu16(low, other.low), _mm_adds_epu16(high, other.high)};
    }
    /// `Div255`, and at most 255.
    [[gnu::always_inline]] __m128i ToBytes() const {
        // (x + 128) * 257 >> 16 is a rounded division by 255: for 128 * 128 = 16384 it gives 64. A
        // saturated 65535 gives 256, which the pack cuts to 255.
        const __m128i half = _mm_set1_epi16(128), by_255 = _mm_set1_epi16(257);
        return _mm_packus_epi16(_mm_mulhi_epu16(_mm_adds_epu16(low, half), by_255),
                                _mm_mulhi_epu16(_mm_adds_epu16(high, half), by_255));
    }
};

/// Each of four bytes four times.
[[gnu::always_inline]] inline __m128i SpreadCovers(uint32_t covers) {
    // Covers a, b, c, d become aabbccdd and then aaaabbbbccccdddd, one cover for each byte of a
    // pixel. The lowest byte of `covers` belongs to the first pixel.
    const __m128i once = _mm_cvtsi32_si128(static_cast<int>(covers));
    const __m128i twice = _mm_unpacklo_epi8(once, once);
    return _mm_unpacklo_epi16(twice, twice);
}

/// 255 minus the alpha of each of four BGRA pixels, in all its bytes.
[[gnu::always_inline]] inline __m128i Transparency(__m128i pixels) {
    // Alpha 0x40 grows to 0x4040, then 0x40404040; inverting all bits gives 255 - 0x40 = 0xBF in
    // each byte.
    const __m128i alpha = _mm_srli_epi32(pixels, 24);
    const __m128i twice = _mm_or_si128(alpha, _mm_slli_epi32(alpha, 8));
    return _mm_xor_si128(_mm_or_si128(twice, _mm_slli_epi32(twice, 16)), _mm_set1_epi8(-1));
}

/// All ones in the pixels that are transparent.
[[gnu::always_inline]] inline __m128i FindTransparent(__m128i pixels) {
    return _mm_cmpeq_epi32(_mm_srli_epi32(pixels, 24), _mm_setzero_si128());
}

[[gnu::always_inline]] inline bool AreAllAlphas(__m128i pixels, char value) {
    // All bytes are compared, but 0x8888 keeps only bytes 3, 7, 11 and 15, the alphas.
    return (_mm_movemask_epi8(_mm_cmpeq_epi8(pixels, _mm_set1_epi8(value))) & 0x8888) == 0x8888;
}

/// Four BGRA pixels onto four others, by source-over or multiply.
template <CompOp op>
[[gnu::always_inline]] inline __m128i BlendFour(__m128i source, __m128i below) {
    // A caller's buffer may hold any colour where it is transparent: that must neither show through nor be touched.
    const __m128i visible = _mm_andnot_si128(FindTransparent(below), below);
    // What remains of the lower pixel: its bytes times 255 minus the source alpha.
    const Products uncovered = Products::Of(visible, Transparency(source));
    // Multiply adds three products before a single rounding: below * (1 - source alpha), source *
    // below, and source * (1 - below alpha). On the alpha bytes the same sum is the union of both
    // alphas: 128 with 128 gives 48896, and so 192.
    const __m128i painted =
        op == CompOp::e_src_over
            ? _mm_adds_epu8(uncovered.ToBytes(), source)
            : (uncovered + Products::Of(source, visible) + Products::Of(source, Transparency(below))).ToBytes();
    // Where the source is transparent the old bytes return unchanged, even colour bytes hidden
    // under alpha 0.
    const __m128i untouched = FindTransparent(source);
    return _mm_or_si128(_mm_and_si128(untouched, below), _mm_andnot_si128(untouched, painted));
}

/// One to three pixels; the others are transparent.
[[gnu::always_inline]] inline __m128i LoadSome(const uint8_t* pixels, int count) {
    if (count == 1)
        return _mm_cvtsi32_si128(static_cast<int>(Load32(pixels)));
    // Three pixels are read as eight bytes plus four, so nothing beyond the run is touched.
    const __m128i two = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels));
    return count == 2 ? two : _mm_unpacklo_epi64(two, _mm_cvtsi32_si128(static_cast<int>(Load32(pixels + 8))));
}

// Writes exactly `count` pixels, since the bytes after them may belong to someone else. For three,
// the upper half moves down to supply the last one.
[[gnu::always_inline]] inline void StoreSome(uint8_t* pixels, int count, __m128i value) {
    if (count > 1) {
        _mm_storel_epi64(reinterpret_cast<__m128i*>(pixels), value);
        if (count == 2)
            return;
        pixels += 8;
        value = _mm_unpackhi_epi64(value, value);
    }
    Store32(pixels, _mm_cvtsi128_si32(value));
}

// `is_solid` repeats the first colour. Otherwise the colours must lie four bytes apart, as `step`
// isn't consulted here.
template <CompOp op, bool is_solid>
void BlendBgra(uint8_t* pixels, int length, const RowSource source) {
    const __m128i solid = _mm_shuffle_epi32(_mm_cvtsi32_si128(static_cast<int>(Load32(source.colors))), 0);
    int i = 0;
    for (; i + 4 <= length; i += 4) {
        // A uniform cover is copied into all four bytes: 0x80 becomes 0x80808080.
        const uint32_t covers = source.covers ? Load32(source.covers + i) : source.cover * 0x01010101u;
        __m128i colors = is_solid ? solid : Load128(source.colors + 4 * i);
        // Nothing to paint in these four pixels, so the destination is neither read nor written.
        if (covers == 0 || (!is_solid && AreAllAlphas(colors, 0)))
            continue;
        if (covers != 0xFFFFFFFF)
            colors = Products::Of(colors, SpreadCovers(covers)).ToBytes();
        // Tested after coverage, so a partly covered opaque colour still blends. Only source-over
        // may replace; multiply needs the pixels below even under an opaque source.
        const bool replaces = op == CompOp::e_src_over && AreAllAlphas(colors, -1);
        Store128(pixels + 4 * i, replaces ? colors : BlendFour<op>(colors, Load128(pixels + 4 * i)));
    }
    if (const int count = length - i; count > 0) {
        uint32_t covers = 0;
        // Goes backwards so that the first pixel's cover ends in the lowest byte: a, b, c become
        // 0x00cba, one byte each. The missing pixels get cover 0.
        for (int last = length - 1; last >= i; --last)
            covers = covers << 8 | source.CoverAt(last);
        const __m128i colors = is_solid ? solid : LoadSome(source.colors + 4 * i, count);
        const __m128i covered = Products::Of(colors, SpreadCovers(covers)).ToBytes();
        StoreSome(pixels + 4 * i, count, BlendFour<op>(covered, LoadSome(pixels + 4 * i, count)));
    }
}

void FillBgra(uint8_t* pixels, int length, uint32_t color) {
    const __m128i four = _mm_set1_epi32(static_cast<int>(color));
    int i = 0;
    for (; i + 4 <= length; i += 4)
        Store128(pixels + 4 * i, four);
    for (; i < length; ++i)
        Store32(pixels + 4 * i, color);
}

/// `blend(pixel, color)` writes the colour bytes where neither of the two is transparent.
template <int components, class Blend>
void BlendPixels(uint8_t* pixel, int length, const RowSource source, Blend blend) {
    // Alpha is the last byte of both pixel and colour.
    constexpr int alpha = components - 1;
    for (int i = 0; i < length; ++i, pixel += components) {
        uint8_t color[components];
        // A copy, because coverage is multiplied in below and with a step of 0 the same colour
        // serves the next pixel too.
        std::memcpy(color, source.colors + i * source.step, components);
        if (const int cover = source.CoverAt(i); cover != 255)
            for (uint8_t& byte : color)
                byte = Mul255(byte, cover);

        if (color[alpha] == 0)
            continue;
        // The colour bytes of a transparent pixel may be anything, so they are overwritten, not
        // blended.
        if (pixel[alpha] == 0) {
            std::memcpy(pixel, color, components);
        } else {
            // The blend must run before the alpha changes, as it may read the old one from
            // `pixel`.
            blend(pixel, color);
            pixel[alpha] = UnionAlpha(color[alpha], pixel[alpha]);
        }
    }
}

template <int components>
void SourceOverPixels(uint8_t* pixels, int length, const RowSource& source) {
    BlendPixels<components>(pixels, length, source, [](uint8_t* pixel, const uint8_t* color) {
        const int rest = 255 - color[components - 1];
        // An opaque colour hides the pixel. Alpha is left to the caller, where the union with 255
        // gives 255.
        if (rest == 0)
            std::memcpy(pixel, color, components - 1);
        else
            for (int i = 0; i < components - 1; ++i)
                pixel[i] = std::min(255, Mul255(pixel[i], rest) + color[i]);
    });
}

}  // namespace

// Any count other than 5 or 2 is treated as four bytes. `FillBgra` is right only for one opaque
// colour at full cover, as it overwrites without looking below.
void SourceOverRow(uint8_t* pixels, int components, int length, const RowSource& source) {
    if (components == 5)
        SourceOverPixels<5>(pixels, length, source);
    else if (components == 2)
        SourceOverPixels<2>(pixels, length, source);
    else if (source.step != 0)
        BlendBgra<CompOp::e_src_over, false>(pixels, length, source);
    else if (!source.covers && source.cover == 255 && source.colors[3] == 255)
        FillBgra(pixels, length, Load32(source.colors));
    else
        BlendBgra<CompOp::e_src_over, true>(pixels, length, source);
}

void BlendModeRow(uint8_t* pixels, int components, int length, const RowSource& source, CompOp op) {
    if (op == CompOp::e_src_over)
        return SourceOverRow(pixels, components, length, source);
    if (op == CompOp::e_multiply && components == 4)  // highlights and shadows
        return (source.step == 0 ? BlendBgra<CompOp::e_multiply, true>
                                 : BlendBgra<CompOp::e_multiply, false>)(pixels, length, source);

    // Looked up once for the row. The count it gets, like the one passed with each call, is that
    // of the colour channels without alpha.
    const BlendFunction blend = FindBlendFunction(op, components - 1);
    const auto call = [=](uint8_t* pixel, const uint8_t* color) { blend(pixel, color, components - 1); };
    if (components == 5)
        BlendPixels<5>(pixels, length, source, call);
    else if (components == 2)
        BlendPixels<2>(pixels, length, source, call);
    else
        BlendPixels<4>(pixels, length, source, call);
}

// `alphas` has one byte per pixel, while `components` describes the source only. Source alpha 128
// at cover 128 paints 64; over 100 that makes 100 + 64 - 25 = 139.
void AccumulateAlphaRow(uint8_t* alphas, int components, int length, const RowSource& source) {
    const uint8_t* alpha = source.colors + components - 1;
    for (int i = 0; i < length; ++i)
        alphas[i] = UnionAlpha(Mul255(alpha[i * source.step], source.CoverAt(i)), alphas[i]);
}

}  // namespace vnx::PDF
