/*
 * Turns packed rows into finished pixels in one of two ways, chosen by Create. TableConverter
 * works out the pixel of each possible sample at construction, so that Convert merely copies
 * entries. GeneralConverter takes each row through unpacking, Decode, colour conversion and
 * arranging, and at last hides the pixels that the colour key matches. Both write to scratch
 * buffers of their own during Convert, so one converter can't serve two threads at once.
 */
#include "PDF/Image/Converters/RowConverter.h"

#include <algorithm>

#include "Common/Fractions.h"
#include "Common/Numeric.h"
#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Color/SampleTables.h"

namespace vnx::PDF {

namespace {

using Color::LookUpPixels;

uint8_t ClampToByte(double value) { return Common::SaturateCast<uint8_t>(value); }

/// For one component of up to 8 bits: the finished pixel of every sample is worked out once.
class TableConverter final : public RowConverter {
public:
    // The depth is clamped to 1 to 8 bits for the table, so its 256 entries suffice even for
    // Indexed samples of 16 bits, which are looked up by their high byte.
    TableConverter(const PixelFormat& format, const SampleRows& rows, size_t pixel_count)
        : m_format(format),
          m_rows(rows),
          m_max_sample((1 << std::clamp(rows.GetBitsPerSample(), 1, 8)) - 1),
          m_table(256 * format.pixel_bytes + 1) {
        for (int sample = 0; sample <= m_max_sample; ++sample)
            MakePixel(sample, &m_table[sample * format.pixel_bytes]);

        // Both shortcuts are derived from m_table, so it must be filled by now. The byte table
        // costs a lookup for each of the 256 byte values and every sample in them, which a small
        // image wouldn't earn back.
        if (rows.GetBitsPerSample() == 8)
            m_is_identity = IsIdentity();
        else if (rows.HasKnownDepth() && rows.GetBitsPerSample() < 8 && pixel_count >= e_pixels_worth_byte_table)
            MakeByteTable();
    }

    void Convert(const uint8_t* row, size_t count, uint8_t* out) override {
        if (m_is_identity) {
            std::copy_n(row, count, out);
            return;
        }
        if (!m_byte_table.empty()) {
            // Of 19 one-bit pixels, two whole bytes give 16, and the usual lookup takes the last 3
            // from the third byte.
            const size_t per_byte = 8 / m_rows.GetBitsPerSample(), whole_bytes = count / per_byte;
            LookUpPixels(m_byte_table.data(), per_byte * m_format.pixel_bytes, row, whole_bytes, out);
            row += whole_bytes;
            out += whole_bytes * per_byte * m_format.pixel_bytes;
            count %= per_byte;
        }
        LookUp(row, count, out);
    }

    bool PadsMissingSamples() const override {
        // With alpha ruled out, a missing target can only mean e_device_n, so this is plain
        // one-component data delivered as it is.
        return !m_format.target && !m_format.has_alpha && !m_format.has_decode && !IsIndexed();
    }

private:
    static constexpr size_t e_pixels_worth_byte_table = 8192;

    bool IsIndexed() const { return m_format.space.GetType() == ColorSpace::e_indexed; }

    void MakePixel(int sample, uint8_t* pixel) const {
        uint8_t color[ColorSpace::e_max_components];
        // A target goes first because a palette colour must be converted too; MakeDeviceColor
        // finds the index by itself. In the last branch the integer division is exact for 1, 2, 4
        // and 8 bits: at 4 bits, sample 10 becomes 10 * 17 = 170, and with [1 0] it becomes 255 -
        // 170 = 85.
        if (m_format.target)
            MakeDeviceColor(sample, color);
        else if (IsIndexed())
            std::copy_n(m_format.space.GetLookupTable() + GetIndex(sample) * m_format.channels, m_format.channels,
                        color);
        else
            color[0] =
                ClampToByte(sample * (255 / m_max_sample) * m_format.decode_range[0] + 255 * m_format.decode_low[0]);

        m_format.Arrange(color, 1, pixel);
        // The key is compared with the raw sample, before Decode and palette have changed it.
        if (m_format.IsHidden([=](size_t) { return sample; }))
            m_format.Hide(pixel);
    }

    void MakeDeviceColor(int sample, uint8_t* color) const {
        // An Indexed space takes the palette index itself as its colour value, so that is not
        // clamped like a decoded component.
        const double value = IsIndexed() ? GetIndex(sample) : std::clamp(Decode(sample), 0.0, 255.0);
        double converted[4];
        m_format.space.Impl().Convert(*m_format.target, &value, converted);
        std::transform(converted, converted + m_format.channels, color, TruncateToByte);
    }

    double Decode(int sample) const {
        return sample * m_format.decode_range[0] / m_max_sample + m_format.decode_low[0];
    }

    // At 4 bits, [15 0] turns sample 3 into index 12. The cap at the end makes an index beyond the
    // palette show the last entry instead of reading past the table.
    int GetIndex(int sample) const {
        // Producers write [0 255] whatever the depth.
        const double first = m_format.decode_low[0], last = first + m_format.decode_range[0];
        // Taken literally at 4 bits, [0 255] would turn sample 1 into index 17, so it counts as no
        // array at all.
        if (m_format.has_decode && !(first == 0 && last == 255)) {
            // With both ends in this range the decoded value is never negative, so adding 0.5 and
            // truncating rounds to the nearest index.
            VNX_CHECK(first >= 0 && first < 256 && last >= 0 && last < 256, "Invalid image decode array");
            sample = static_cast<int>(Decode(sample) + 0.5);
        }
        return std::min(sample, m_format.space.GetHighVal());
    }

    bool IsIdentity() const {
        // The table has at least 256 bytes whatever the pixel size, so the size can be tested
        // last.
        for (int sample = 0; sample < 256; ++sample)
            if (m_table[sample] != sample)
                return false;
        return m_format.pixel_bytes == 1;
    }

    void MakeByteTable() {
        const size_t per_byte = 8 / m_rows.GetBitsPerSample();
        uint8_t bytes[256];
        for (int byte = 0; byte < 256; ++byte)
            bytes[byte] = byte;
        m_byte_table.resize(256 * per_byte * m_format.pixel_bytes + 1);
        // All byte values pass as one long packed row, so the pixels of byte b land in entry b. At
        // 1 bit that makes 2048 pixels.
        LookUp(bytes, 256 * per_byte, m_byte_table.data());
    }

    void LookUp(const uint8_t* row, size_t count, uint8_t* out) {
        if (m_rows.GetBitsPerSample() != 8) {
            m_samples.resize(count);
            // Unscaled, because m_table is indexed by the raw sample: at 4 bits by 0 to 15.
            m_rows.Unpack(row, count, false, m_samples.data());
            row = m_samples.data();
        }
        LookUpPixels(m_table.data(), m_format.pixel_bytes, row, count, out);
    }

    const PixelFormat& m_format;
    const SampleRows& m_rows;
    int m_max_sample;
    bool m_is_identity = false;
    std::vector<uint8_t> m_table;
    std::vector<uint8_t> m_byte_table;  // all the pixels of a byte of packed samples
    std::vector<uint8_t> m_samples;
};

/// For everything else: samples become bytes, go through the Decode array, then through the colour space.
class GeneralConverter final : public RowConverter {
public:
    GeneralConverter(const PixelFormat& format, const SampleRows& rows) : m_format(format), m_rows(rows) {
        std::vector<double> low, range;
        format.space.InitComponentRanges(low, range);
        // This also covers an image without a Decode array, since PixelFormat then keeps the
        // space's own ranges.
        if (low == format.decode_low && range == format.decode_range)
            return;

        // Squeezed into bytes again, the a* and b* of gray would no longer be 0.
        m_decodes_exactly = format.target && format.space.GetType() == ColorSpace::e_lab;
        // Each entry is expressed in the space's own range, which ConvertRow expects of its bytes.
        // With an own range of 0 to 1, [1 0] turns byte 55 into 255 - 55 = 200.
        for (int i = 0; i < format.components && !m_decodes_exactly; ++i)
            for (int sample = 0; sample < 256; ++sample)
                m_decode_table.push_back(
                    ClampToByte((sample * format.decode_range[i] + 255 * (format.decode_low[i] - low[i])) / range[i]));
    }

    void Convert(const uint8_t* row, size_t count, uint8_t* out) override {
        const uint8_t* colors = GetSampleBytes(row, count);
        if (m_format.target) {
            // Pixels as large as their colours are converted straight into `out` and arranged in
            // place. Otherwise a scratch row is needed: 100 RGBA pixels take 300 bytes there and
            // 400 in `out`.
            m_colors.resize(m_format.HasSameSize() ? 0 : count * m_format.channels);
            uint8_t* converted = m_format.HasSameSize() ? out : m_colors.data();
            ConvertColors(colors, count, converted);
            colors = converted;
        }
        m_format.Arrange(colors, count, out);
        if (!m_format.color_key.empty())
            HideKeyed(row, count, out);
    }

    bool PadsMissingSamples() const override { return !m_format.has_alpha; }

private:
    const uint8_t* GetSampleBytes(const uint8_t* row, size_t count) {
        // Such a row is used where it lies. In any other case the result stands in m_samples and
        // lasts until the next call.
        if (m_rows.GetBitsPerSample() == 8 && m_decode_table.empty())
            return row;
        m_samples.resize(count * m_format.components);
        m_rows.Unpack(row, m_samples.size(), true, m_samples.data());
        if (!m_decode_table.empty()) {
            // The tables lie one after another, so stepping by 256 moves to the next component,
            // and each pixel starts again at the first.
            const uint8_t *const tables = m_decode_table.data(), *const tables_end = tables + m_decode_table.size();
            for (uint8_t* sample = m_samples.data(); count > 0; --count)
                for (const uint8_t* table = tables; table != tables_end; table += 256, ++sample)
                    *sample = table[*sample];
        }
        return m_samples.data();
    }

    void ConvertColors(const uint8_t* samples, size_t count, uint8_t* out) const {
        const Color::ColorSpaceImpl& space = m_format.space.Impl();
        if (!m_decodes_exactly)
            return space.ConvertRow(*m_format.target, samples, count, out);
        for (; count > 0; --count) {
            double color[4];
            // The byte is decoded in floating point and not rounded: with low 0 and range 100,
            // byte 51 gives 20.
            for (int i = 0; i < m_format.components; ++i)
                color[i] = *samples++ * m_format.decode_range[i] / 255 + m_format.decode_low[i];
            space.Convert(*m_format.target, color, color);
            out = std::transform(color, color + m_format.channels, out, TruncateToByte);
        }
    }

    void HideKeyed(const uint8_t* row, size_t count, uint8_t* out) const {
        // At 16 bits the key is tested against all the bits, though the colours come from the high
        // byte alone. Bytes are read directly, without extracting bits.
        const bool has_bytes = m_rows.GetBitsPerSample() == 8;
        for (size_t x = 0, first = 0; x < count; ++x, first += m_format.components)
            if (m_format.IsHidden(
                    [&](size_t i) { return has_bytes ? row[first + i] : m_rows.GetSample(row, first + i); }))
                m_format.Hide(out + x * m_format.pixel_bytes);
    }

    const PixelFormat& m_format;
    const SampleRows& m_rows;
    bool m_decodes_exactly = false;
    std::vector<uint8_t> m_decode_table;  // 256 bytes for each component
    std::vector<uint8_t> m_samples, m_colors;
};

}  // namespace

std::unique_ptr<RowConverter> RowConverter::Create(const PixelFormat& format, const SampleRows& rows,
                                                   size_t pixel_count) {
    // Indexed images go to the table at any depth, as only TableConverter limits the index to the
    // palette. Gray of 16 bits has too many values for 256 entries and takes the general way.
    if (format.space.GetType() == ColorSpace::e_indexed || (format.components == 1 && rows.GetBitsPerSample() <= 8))
        return std::make_unique<TableConverter>(format, rows, pixel_count);
    return std::make_unique<GeneralConverter>(format, rows);
}

}  // namespace vnx::PDF
