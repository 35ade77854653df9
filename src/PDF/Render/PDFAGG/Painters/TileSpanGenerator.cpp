#include "PDF/Render/PDFAGG/Painters/TileSpanGenerator.h"

#include <cmath>
#include <cstring>

#include "Common/Numeric.h"

namespace vnx::PDF {
namespace {

/// A position along one side of a tile, with 32 bits of fraction, that starts again at the end.
class WrappedPosition {
public:
    WrappedPosition(double start, double step, int size)
        : m_size(size), m_period(int64_t{size} << 32), m_value(Wrap(start + 0.5 / 256)), m_step(Wrap(step)) {}

    int GetIndex() const { return static_cast<int>(m_value >> 32); }
    int GetNextIndex() const { return GetIndex() + 1 == m_size ? 0 : GetIndex() + 1; }
    /// The weight of the next index, in 256ths.
    uint32_t GetFraction() const { return (m_value >> 24) & 255; }

    void Advance() {
        m_value += m_step;
        m_value -= m_value >= m_period ? m_period : 0;
    }

private:
    int64_t Wrap(double position) const {
        const double within = position - std::floor(position / m_size) * m_size;
        return std::clamp<int64_t>(Common::SaturateCast<int64_t>(within * 0x1p32), 0, m_period - 1);
    }

    int m_size;
    int64_t m_period, m_value, m_step;
};

/// Four bytes, each in 16 bits of its own.
uint64_t Spread(const uint8_t* bytes) {
    uint32_t word;
    std::memcpy(&word, bytes, 4);
    return (word | uint64_t{word} << 24) & 0x00FF00FF00FF00FF;
}

uint64_t Mix(uint64_t a, uint64_t b, uint32_t weight_of_b) {
    return ((a * (256 - weight_of_b) + b * weight_of_b + 0x0080008000800080) >> 8) & 0x00FF00FF00FF00FF;
}

template <int components>
void Sample(const PixelBuffer tile, WrappedPosition u, WrappedPosition v, uint8_t* out, int length) {
    for (int i = 0; i < length; ++i, out += components, u.Advance(), v.Advance()) {
        const uint8_t* upper = tile.first_row + v.GetIndex() * tile.stride;
        const uint8_t* lower = tile.first_row + v.GetNextIndex() * tile.stride;
        const int left = u.GetIndex() * components, right = u.GetNextIndex() * components;
        const auto mix = [&](auto read) {
            return Mix(Mix(read(upper + left), read(upper + right), u.GetFraction()),
                       Mix(read(lower + left), read(lower + right), u.GetFraction()), v.GetFraction());
        };

        if constexpr (components >= 4) {
            const uint64_t mixed = mix(Spread);
            const auto word = static_cast<uint32_t>(mixed | mixed >> 24);
            std::memcpy(out, &word, 4);
        }
        for (int k = components >= 4 ? 4 : 0; k < components; ++k)
            out[k] = static_cast<uint8_t>(mix([k](const uint8_t* pixel) { return pixel[k]; }));
    }
}

}  // namespace

const uint8_t* TileSpanGenerator::Generate(uint8_t* scratch, int x, int y, int length) {
    const Point start = m_device_to_tile.Mult(Point{x + 0.5, y + 0.5});
    const WrappedPosition u(start.x - 0.5, m_device_to_tile.m_a, m_tile.box.Width());
    const WrappedPosition v(start.y - 0.5, m_device_to_tile.m_b, m_tile.box.Height());
    const auto sample = m_tile.components == 4 ? Sample<4> : m_tile.components == 5 ? Sample<5> : Sample<2>;
    sample(m_tile, u, v, scratch, length);
    return scratch;
}

}  // namespace vnx::PDF
