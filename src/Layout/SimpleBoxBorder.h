#pragma once

#include "Layout/ResultBox.h"

namespace vnx::Layout {

/// One side of a border.
struct SimpleBorder {
    int32_t width = 0;   ///< 0: the side isn't drawn
    int32_t offset = 0;  ///< from the element's edge outwards
    uint32_t color = 0xFF000000;

    bool operator==(const SimpleBorder&) const = default;
};

class SimpleBoxBorder final : public iDrawableBox {
public:
    SimpleBorder& operator[](Direction side) { return m_sides[side]; }
    const SimpleBorder& operator[](Direction side) const { return m_sides[side]; }

    void Draw(const int32_t (&extent)[4], iContentHandler& handler) const override;

private:
    bool LooksTheSameAllRound() const;
    void DrawSide(Direction side, IntVec2 corner_to_corner, int32_t before, int32_t after,
                  iContentHandler& handler) const;

    SimpleBorder m_sides[4];
};

}  // namespace vnx::Layout
