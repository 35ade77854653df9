#include "Filters/CCITTFaxDecode.h"

#include <algorithm>
#include <cstring>

#include "Common/Limits.h"
#include "Common/ScopeExit.h"
#include "Filters/FaxCodes.h"
#include "Filters/RowSize.h"

namespace vnx::Filters {
namespace {

/// Copies of the row's end behind its last change, so that the search for b1 and b2 needs no bound.
constexpr size_t e_sentinels = 4;

/// Flips the bits from `start` up to `end`, which all have the value that `fill` has not.
void PaintRun(uint8_t* row, size_t start, size_t end, uint8_t fill) {
    const size_t first = start / 8, last = (end - 1) / 8;
    const uint8_t head = 0xFF >> start % 8, tail = 0xFF << (7 - (end - 1) % 8);
    if (first == last) {
        row[first] ^= head & tail;
        return;
    }
    row[first] ^= head;
    row[last] ^= tail;
    if (last - first > 1)
        std::memset(row + first + 1, fill, last - first - 1);
}

}  // namespace

CCITTFaxDecode::CCITTFaxDecode(std::unique_ptr<Filter> source, int k, bool end_of_line, bool encoded_byte_align,
                               int columns, int rows, bool end_of_block, bool black_is_1, int damaged_rows_before_error)
    : ReadingFilter(std::move(source), 0),
      m_k(k),
      m_columns(columns),
      m_rows(std::max(rows, 0)),
      m_is_byte_aligned(encoded_byte_align),
      m_has_end_of_block(end_of_block || rows <= 0),
      m_is_black_1(black_is_1),
      m_has_end_of_line(end_of_line),
      m_tolerated_rows(k >= 0 ? damaged_rows_before_error : 0),
      m_is_two_dimensional(k < 0) {
    VNX_CHECK(columns <= Common::Limits::e_max_fax_columns, "Bad image row");
    AllocateBuffer(RowSize(columns, 1, 1));
    ImageSize(Buffer().size(), m_rows);
    m_changes.resize(columns + 1 + e_sentinels);
    m_reference.assign(m_changes.size(), columns);
    PaintRow();
}

/// Takes what the source's window has, but moves to the next window only for bits that are needed:
/// the data of an inline image is followed by content that isn't ours.
void CCITTFaxDecode::Refill(int count) {
    while (m_bit_count < count) {
        const std::span<const uint8_t> window = m_source.Window();
        if (window.empty())
            return;
        const size_t taken = std::min<size_t>(window.size(), (64 - m_bit_count) / 8);
        for (const uint64_t byte : window.first(taken)) {
            m_bit_count += 8;
            m_bits |= byte << (64 - m_bit_count);
        }
        m_source.Advance(taken);
    }
}

void CCITTFaxDecode::ReturnUnusedBytes() {
    m_bit_count -= 8 * static_cast<int>(m_source.Unread(m_bit_count / 8));
    m_bits = m_bit_count == 0 ? 0 : m_bits & ~uint64_t{0} << (64 - m_bit_count);
}

inline uint32_t CCITTFaxDecode::PeekBits(int count) {
    if (m_bit_count < count)
        Refill(count);
    return static_cast<uint32_t>(m_bits >> (64 - count));
}

/// No more than were looked at.
inline void CCITTFaxDecode::DropBits(int count) {
    m_bits <<= count;
    m_bit_count -= count;
    if (m_bit_count < 0) [[unlikely]] {
        m_bit_count = 0;
        m_is_finished = true;
    }
}

bool CCITTFaxDecode::HasBits() {
    Refill(1);
    return m_bit_count > 0;
}

/// With the fill bits before it. False when something else comes next.
bool CCITTFaxDecode::SkipEndOfLine() {
    if (PeekBits(Fax::e_end_of_line_zeros) != 0)
        return false;
    while (PeekBits(1) == 0 && !m_is_finished)
        DropBits(1);
    DropBits(1);
    return true;
}

/// False at the end of the data.
bool CCITTFaxDecode::StartRow() {
    const auto read_tag = [this] {
        if (m_k > 0) {
            m_is_two_dimensional = PeekBits(1) == 0;
            DropBits(1);
        }
    };
    const bool starts_with_end_of_line = SkipEndOfLine();
    read_tag();
    if (m_is_finished || !HasBits())
        return false;

    constexpr int longest_end_of_block = 6;
    int more_ends = 0;
    while (starts_with_end_of_line && m_has_end_of_block && more_ends < (m_k < 0 ? 1 : longest_end_of_block - 1) &&
           SkipEndOfLine()) {
        read_tag();
        ++more_ends;
    }
    if (m_row == 0 && m_k >= 0)
        m_has_end_of_line |= starts_with_end_of_line;  // whatever the dictionary says
    return more_ends == 0 && !(m_row == 0 && m_k > 0 && m_is_two_dimensional);
}

/// Two changes at one place undo each other, so the list always rises and can't outgrow the row.
inline void CCITTFaxDecode::AddChange(int position) {
    m_position = position;
    if (position >= m_columns)
        return;
    if (m_change_count > 0 && m_changes[m_change_count - 1] == position)
        --m_change_count;
    else
        m_changes[m_change_count++] = position;
}

inline CCITTFaxDecode::RowEnd CCITTFaxDecode::DecodeRun(bool is_black) {
    for (int end = m_position;;) {
        const Fax::Code code = is_black ? Fax::black_runs[PeekBits(Fax::black_runs.e_index_bits)]
                                        : Fax::white_runs[PeekBits(Fax::white_runs.e_index_bits)];
        if (code.length == 0)
            return SkipEndOfLine() ? e_early_end_of_line : e_invalid_code;
        DropBits(code.length);
        end = std::min(end + code.value, m_columns + 1);
        if (code.value < Fax::e_make_up_step) {
            AddChange(end);
            return e_row_complete;
        }
    }
}

CCITTFaxDecode::RowEnd CCITTFaxDecode::DecodeOneDimensional() {
    RowEnd end = e_row_complete;
    while (end == e_row_complete && m_position < m_columns)
        end = DecodeRun(IsBlack());
    return end;
}

CCITTFaxDecode::RowEnd CCITTFaxDecode::DecodeTwoDimensional() {
    const int* const reference = m_reference.data();
    size_t b1 = 0;  // the first change above that lies right of the position and leads to the other colour
    while (m_position < m_columns) {
        const Fax::Code mode = Fax::modes[PeekBits(Fax::modes.e_index_bits)];
        if (mode.length == 0)
            return SkipEndOfLine() ? e_early_end_of_line : e_invalid_code;
        DropBits(mode.length);

        if (mode.value == Fax::e_pass) {
            m_position = reference[b1 + 1];
        } else if (mode.value == Fax::e_horizontal) {
            const bool is_black = IsBlack();
            RowEnd end = DecodeRun(is_black);
            if (end == e_row_complete)
                end = DecodeRun(!is_black);
            if (end != e_row_complete)
                return end;
        } else {
            const int a1 = reference[b1] + mode.value;
            VNX_CHECK(a1 >= m_position, "Bad stream");
            AddChange(a1);
            b1 = b1 > 0 ? b1 - 1 : 1;
        }
        while (reference[b1] <= m_position && reference[b1] < m_columns)
            b1 += 2;
    }
    return e_row_complete;
}

/// The rest of a row that ends early is white.
void CCITTFaxDecode::HandleDamage(RowEnd end) {
    ReportDamage();
    if (IsBlack())
        AddChange(m_position);
    if (!m_has_end_of_line || m_tolerated_rows-- <= 0)
        m_is_finished = true;
    while (end == e_invalid_code && !m_is_finished && !SkipEndOfLine())
        DropBits(1);
}

void CCITTFaxDecode::PaintRow() {
    const uint8_t black = m_is_black_1 ? 0xFF : 0x00;
    std::ranges::fill(Buffer(), static_cast<uint8_t>(~black));
    for (size_t i = 0; i < m_change_count; i += 2)
        PaintRun(Buffer().data(), m_changes[i], m_changes[i + 1], black);
}

size_t CCITTFaxDecode::Process() {
    if (m_rows > 0 ? m_row == m_rows : m_is_finished)
        return 0;
    if (m_is_finished) {
        ++m_row;  // the last row stands in for those that are missing
        return Buffer().size();
    }
    const Common::ScopeExit leave_source([this] { ReturnUnusedBytes(); });
    if (!StartRow()) {
        m_is_finished = true;
        return 0;
    }

    m_change_count = m_position = 0;
    const RowEnd end = m_is_two_dimensional ? DecodeTwoDimensional() : DecodeOneDimensional();
    if (end != e_row_complete || m_position != m_columns)
        HandleDamage(end);
    std::fill_n(m_changes.begin() + m_change_count, e_sentinels, m_columns);
    PaintRow();
    m_changes.swap(m_reference);

    if (m_is_byte_aligned && !m_has_end_of_line)
        DropBits(m_bit_count % 8);
    ++m_row;
    return Buffer().size();
}

}  // namespace vnx::Filters
