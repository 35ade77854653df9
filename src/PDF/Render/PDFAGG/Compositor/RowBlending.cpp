#include "PDF/Render/PDFAGG/Compositor/RowBlending.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {
namespace {

uint32_t Load32(const uint8_t* bytes) {
    uint32_t word;
    std::memcpy(&word, bytes, 4);
    return word;
}

void Store32(uint8_t* bytes, uint32_t word) { std::memcpy(bytes, &word, 4); }
__m128i Load128(const uint8_t* bytes) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes)); }
void Store128(uint8_t* bytes, __m128i value) { _mm_storeu_si128(reinterpret_cast<__m128i*>(bytes), value); }

/// `Mul255` of sixteen pairs of bytes.
[[gnu::always_inline]] inline __m128i MulBytes(__m128i a, __m128i b) {
    const __m128i zero = _mm_setzero_si128(), half = _mm_set1_epi16(128), by_255 = _mm_set1_epi16(257);
    const __m128i low = _mm_mullo_epi16(_mm_unpacklo_epi8(a, zero), _mm_unpacklo_epi8(b, zero));
    const __m128i high = _mm_mullo_epi16(_mm_unpackhi_epi8(a, zero), _mm_unpackhi_epi8(b, zero));
    return _mm_packus_epi16(_mm_mulhi_epu16(_mm_add_epi16(low, half), by_255),
                            _mm_mulhi_epu16(_mm_add_epi16(high, half), by_255));
}

/// Each of four bytes four times.
[[gnu::always_inline]] inline __m128i SpreadCovers(uint32_t covers) {
    const __m128i once = _mm_cvtsi32_si128(static_cast<int>(covers));
    const __m128i twice = _mm_unpacklo_epi8(once, once);
    return _mm_unpacklo_epi16(twice, twice);
}

/// Four BGRA pixels over four others.
[[gnu::always_inline]] inline __m128i Over(__m128i source, __m128i below) {
    const __m128i zero = _mm_setzero_si128();
    const __m128i alpha = _mm_srli_epi32(source, 24);
    const __m128i twice = _mm_or_si128(alpha, _mm_slli_epi32(alpha, 8));
    const __m128i rest = _mm_xor_si128(_mm_or_si128(twice, _mm_slli_epi32(twice, 16)), _mm_set1_epi8(-1));

    // A caller's buffer may hold any colour where it is transparent: that must neither show through nor be touched.
    const __m128i visible = _mm_andnot_si128(_mm_cmpeq_epi32(_mm_srli_epi32(below, 24), zero), below);
    const __m128i painted = _mm_adds_epu8(MulBytes(visible, rest), source);
    const __m128i untouched = _mm_cmpeq_epi32(alpha, zero);
    return _mm_or_si128(_mm_and_si128(untouched, below), _mm_andnot_si128(untouched, painted));
}

[[gnu::always_inline]] inline bool AreOpaque(__m128i pixels) {
    return (_mm_movemask_epi8(_mm_cmpeq_epi8(pixels, _mm_set1_epi8(-1))) & 0x8888) == 0x8888;
}

template <bool is_solid>
void SourceOverBgra(uint8_t* pixels, int length, const RowSource source) {
    const __m128i solid = _mm_set1_epi32(static_cast<int>(Load32(source.colors)));
    int i = 0;
    for (; i + 4 <= length; i += 4) {
        const uint32_t covers = source.covers ? Load32(source.covers + i) : source.cover * 0x01010101u;
        if (covers == 0)
            continue;
        __m128i colors = is_solid ? solid : Load128(source.colors + 4 * i);
        if (covers != 0xFFFFFFFF)
            colors = MulBytes(colors, SpreadCovers(covers));
        Store128(pixels + 4 * i, AreOpaque(colors) ? colors : Over(colors, Load128(pixels + 4 * i)));
    }
    for (; i < length; ++i) {
        const __m128i color = is_solid ? solid : _mm_cvtsi32_si128(static_cast<int>(Load32(source.colors + 4 * i)));
        const __m128i below = _mm_cvtsi32_si128(static_cast<int>(Load32(pixels + 4 * i)));
        Store32(pixels + 4 * i, _mm_cvtsi128_si32(Over(MulBytes(color, SpreadCovers(source.CoverAt(i))), below)));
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
    constexpr int alpha = components - 1;
    for (int i = 0; i < length; ++i, pixel += components) {
        uint8_t color[components];
        std::memcpy(color, source.colors + i * source.step, components);
        if (const int cover = source.CoverAt(i); cover != 255)
            for (uint8_t& byte : color)
                byte = Mul255(byte, cover);

        if (color[alpha] == 0)
            continue;
        if (pixel[alpha] == 0) {
            std::memcpy(pixel, color, components);
        } else {
            blend(pixel, color);
            pixel[alpha] = UnionAlpha(color[alpha], pixel[alpha]);
        }
    }
}

template <int components>
void SourceOverPixels(uint8_t* pixels, int length, const RowSource& source) {
    BlendPixels<components>(pixels, length, source, [](uint8_t* pixel, const uint8_t* color) {
        const int rest = 255 - color[components - 1];
        if (rest == 0)
            std::memcpy(pixel, color, components - 1);
        else
            for (int i = 0; i < components - 1; ++i)
                pixel[i] = std::min(255, Mul255(pixel[i], rest) + color[i]);
    });
}

}  // namespace

void SourceOverRow(uint8_t* pixels, int components, int length, const RowSource& source) {
    if (components == 5)
        SourceOverPixels<5>(pixels, length, source);
    else if (components == 2)
        SourceOverPixels<2>(pixels, length, source);
    else if (source.step != 0)
        SourceOverBgra<false>(pixels, length, source);
    else if (!source.covers && source.cover == 255 && source.colors[3] == 255)
        FillBgra(pixels, length, Load32(source.colors));
    else
        SourceOverBgra<true>(pixels, length, source);
}

void BlendFunctionRow(uint8_t* pixels, int components, int length, const RowSource& source, BlendFunction blend) {
    const auto call = [=](uint8_t* pixel, const uint8_t* color) { blend(pixel, color, components - 1); };
    if (components == 5)
        BlendPixels<5>(pixels, length, source, call);
    else if (components == 2)
        BlendPixels<2>(pixels, length, source, call);
    else
        BlendPixels<4>(pixels, length, source, call);
}

void AccumulateAlphaRow(uint8_t* alphas, int components, int length, const RowSource& source) {
    const uint8_t* alpha = source.colors + components - 1;
    for (int i = 0; i < length; ++i)
        alphas[i] = UnionAlpha(Mul255(alpha[i * source.step], source.CoverAt(i)), alphas[i]);
}

}  // namespace vnx::PDF
