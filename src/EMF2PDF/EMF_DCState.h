#pragma once

#include <memory>

#include "Common/ColorPt.h"
#include "Common/Matrix2D.h"
#include "Common/Polygon.h"

namespace vnx::PDF::EMF {

/// What SAVEDC saves. Numbers without a name here have the values that metafiles store.
struct EMF_DCState {
    enum : uint32_t { e_transparent = 1, e_opaque = 2 };
    enum : uint32_t { e_alternate = 1, e_winding = 2 };
    enum : uint32_t { e_counter_clockwise = 1, e_clockwise = 2 };
    enum : uint32_t { e_text = 1, e_isotropic = 7, e_anisotropic = 8 };
    enum : uint32_t { e_left = 1, e_right = 2, e_center = 4, e_top = 8, e_bottom = 16, e_baseline = 32 };
    enum : uint32_t { e_copy_pen = 13 };

    Point m_cur_pos;  ///< in points
    Point m_viewport_ext{1, 1}, m_viewport_org;
    Point m_window_ext{1, 1}, m_window_org;
    Common::Matrix2D m_world;
    Common::Matrix2D m_full_matrix;  ///< from logical units to points

    uint32_t m_pen = 0, m_brush = 0, m_font = 0;  ///< as SELECTOBJECT names them; 0: none
    uint32_t m_map_mode = e_text;
    uint32_t m_text_align = e_left | e_top;
    bool m_update_cp = false;  ///< texts begin at the current position, and move it
    uint32_t m_poly_fill_mode = e_alternate;
    uint32_t m_arc_direction = e_counter_clockwise;
    uint32_t m_miter_limit = 10;
    uint32_t m_bk_mode = e_transparent;
    uint32_t m_rop2 = e_copy_pen;
    ColorPt m_text_color;
    ColorPt m_bk_color{1, 1, 1};

    /// In points, each to be filled even-odd. Null: nothing is clipped. States share them, and never change them.
    std::shared_ptr<const Common::Outlines> mp_clip, mp_meta;
};

}  // namespace vnx::PDF::EMF
