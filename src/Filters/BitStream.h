#pragma once

#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"

namespace vnx::Filters {

/// Reads samples of 0 to 32 bits, most significant bit first.
class VNX_API BitStreamReader : public FilterReader {
public:
    BitStreamReader(Filter& input, int bits_per_sample) : FilterReader(input) { SetBitsPerSample(bits_per_sample); }

    void SetBitsPerSample(int bits_per_sample);
    /// Throws when the data ends. Width 0 gives 0.
    uint32_t GetSample() {
        while (m_bit_count < m_width) {
            const int byte = Get();
            if (byte < 0)
                FailAtEnd();
            m_bits = m_bits << 8 | static_cast<unsigned>(byte);
            m_bit_count += 8;
        }
        m_bit_count -= m_width;
        return static_cast<uint32_t>(m_bits >> m_bit_count & ((uint64_t{1} << m_width) - 1));
    }
    /// Drops what is left of the current byte.
    void SkipToNextByte() { m_bit_count = 0; }

private:
    [[noreturn]] void FailAtEnd();

    uint64_t m_bits = 0;
    int m_bit_count = 0;
    int m_width = 0;
};

/// Packs values of 0 to 32 bits, most significant bit first, and gives the bytes to Derived::PutByte.
template <class Derived>
class BitStreamWriterBase {
public:
    void SetBitsPerSample(int width) { m_width = width; }

    /// Of `value`, the low bits count.
    void WriteBits(uint32_t value) { WriteBits(value, m_width); }
    void WriteBits(uint32_t value, int width) {
        m_bits = m_bits << width | (value & ((uint64_t{1} << width) - 1));
        for (m_bit_count += width; m_bit_count >= 8; m_bit_count -= 8)
            static_cast<Derived*>(this)->PutByte(static_cast<uint8_t>(m_bits >> (m_bit_count - 8)));
    }
    /// Fills the current byte with zero bits.
    void PadToByte() { WriteBits(0, -m_bit_count & 7); }

protected:
    explicit BitStreamWriterBase(int width) : m_width(width) {}

private:
    uint64_t m_bits = 0;
    int m_bit_count = 0;
    int m_width;
};

class BitStreamFltWriter : public BitStreamWriterBase<BitStreamFltWriter>, public FilterWriter {
public:
    explicit BitStreamFltWriter(Filter& output, int width = 0) : BitStreamWriterBase(width), FilterWriter(output) {}

    void PutByte(uint8_t byte) { WriteUChar(byte); }
    void Flush() {
        PadToByte();
        FilterWriter::Flush();
    }
};

class BitStreamBufWriter : public BitStreamWriterBase<BitStreamBufWriter> {
public:
    /// The buffer must have room for all that is written.
    explicit BitStreamBufWriter(uint8_t* buffer, int width = 0) : BitStreamWriterBase(width), mp_next(buffer) {}

    void PutByte(uint8_t byte) { *mp_next++ = byte; }
    void Flush() { PadToByte(); }

private:
    uint8_t* mp_next;
};

}  // namespace vnx::Filters
