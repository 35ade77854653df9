#pragma once

#include <cstdint>
#include <vector>

#include "Common/Matrix2D.h"
#include "PDF/Text/TextQuad.h"

namespace vnx::PDF {

/// The outlines of a page's characters. Neighbours mostly differ only in how far along their line they stand, so each
/// takes 8 bytes in place of the 64 of a quadrilateral.
class CharQuads {
public:
    size_t GetCount() const { return m_extents.size(); }
    TextQuad operator[](size_t index) const;
    std::vector<TextQuad> GetRange(size_t first, size_t count) const;

    /// Adds `MapBoxToQuad(box, matrix)`, turned down in vertical writing. The box is kept in single precision: let the
    /// matrix hold the way to its run.
    void Append(const CommonRect& box, const Common::Matrix2D& matrix, bool is_vertical);
    void RepeatLast() { m_extents.push_back(m_extents.back()); }
    void Reserve(size_t char_count, size_t run_count);
    void Clear();

private:
    struct Extent {
        float low, high;

        bool operator==(const Extent&) const = default;
    };

    /// What the characters from `first` on have in common.
    struct Row {
        Common::Matrix2D matrix;
        Extent height;
        bool is_vertical;
        size_t first;
    };

    std::vector<Extent> m_extents;
    std::vector<Row> m_rows;
};

}  // namespace vnx::PDF
