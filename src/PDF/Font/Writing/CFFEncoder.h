#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

namespace vnx::CFF {

/// Appends the numbers, operators and lists of the Compact Font Format to its bytes.
class CFFEncoder {
public:
    /// Operators of two bytes are written as 0x0C00 and more.
    void WriteOperator(int op);
    void WriteDictInt(int32_t value);
    void WriteDictReal(double value);
    /// An entry of a DICT: the operands, then the operator.
    void WriteDictEntry(int op, std::initializer_list<double> operands);
    void WriteCharStringInt(int32_t value);
    void WriteCharStringNumber(double value);

    /// Big-endian.
    void WriteNumber(int64_t value, int size);
    void WriteBytes(std::span<const uint8_t> bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }
    /// An INDEX whose elements lie one after the other in `data`, and end at `ends`.
    void WriteIndex(std::span<const uint8_t> data, std::span<const uint32_t> ends);
    /// An INDEX of one element.
    void WriteIndex(std::span<const uint8_t> element);
    /// How many bytes an INDEX takes that isn't empty.
    static size_t GetIndexSize(size_t count, size_t data_size) { return 3 + 4 * (count + 1) + data_size; }

    std::vector<uint8_t>& GetBytes() { return m_bytes; }
    uint32_t Size() const { return static_cast<uint32_t>(m_bytes.size()); }

private:
    bool WriteShortInt(int32_t value);

    std::vector<uint8_t> m_bytes;
};

}  // namespace vnx::CFF
