#include "PDF/Content/OperatorTable.h"

#include <algorithm>
#include <array>

namespace vnx::PDF {
namespace {

using enum Operator;

constexpr uint8_t e_element = OperatorSyntax::e_makes_element;
constexpr uint8_t e_objects = OperatorSyntax::e_has_objects;
constexpr uint8_t e_container = OperatorSyntax::e_takes_container | e_element | e_objects;

// clang-format off
constexpr OperatorSyntax e_operators[] = {
    {"q",   e_save,                       0, e_element},
    {"Q",   e_restore,                    0, e_element},
    {"cm",  e_concat,                     6},
    {"w",   e_line_width,                 1},
    {"J",   e_line_cap,                   1},
    {"j",   e_line_join,                  1},
    {"M",   e_miter_limit,                1},
    {"i",   e_flatness,                   1},
    {"d",   e_dash,                       2, e_objects},
    {"ri",  e_intent,                     0, e_objects},
    {"gs",  e_ext_gstate,                 1, e_objects},

    {"m",   e_move_to,                    2},
    {"l",   e_line_to,                    2},
    {"c",   e_curve_to,                   6},
    {"v",   e_curve_to_v,                 4},
    {"y",   e_curve_to_y,                 4},
    {"re",  e_rect,                       4},
    {"h",   e_close_path,                 0},
    {"S",   e_stroke,                     0, e_element},
    {"s",   e_close_stroke,               0, e_element},
    {"f",   e_fill,                       0, e_element},
    {"F",   e_fill,                       0, e_element},
    {"f*",  e_even_odd_fill,              0, e_element},
    {"B",   e_fill_stroke,                0, e_element},
    {"B*",  e_even_odd_fill_stroke,       0, e_element},
    {"b",   e_close_fill_stroke,          0, e_element},
    {"b*",  e_close_even_odd_fill_stroke, 0, e_element},
    {"n",   e_end_path,                   0, e_element},
    {"W",   e_clip,                       0},
    {"W*",  e_even_odd_clip,              0},

    {"BT",  e_begin_text,                 0, e_element},
    {"ET",  e_end_text,                   0, e_element},
    {"Tc",  e_char_spacing,               1},
    {"Tw",  e_word_spacing,               1},
    {"Tz",  e_horizontal_scale,           1},
    {"TL",  e_leading,                    1},
    {"Ts",  e_text_rise,                  1},
    {"Tr",  e_text_render_mode,           1},
    {"Tf",  e_font,                       2, e_objects},
    {"Td",  e_move_line,                  2, e_element},
    {"TD",  e_move_line_set_leading,      2, e_element},
    {"Tm",  e_text_matrix,                6},
    {"T*",  e_next_line,                  0, e_element},
    {"Tj",  e_show_text,                  1, e_container},
    {"TJ",  e_show_text_array,            1, e_container},
    {"'",   e_next_line_show,             1, e_container},
    {"\"",  e_next_line_show_spaced,      3, e_container},
    {"d0",  e_glyph_width,                2},
    {"d1",  e_glyph_width_and_box,        6},

    {"CS",  e_stroke_color_space,         1, e_objects},
    {"cs",  e_fill_color_space,           1, e_objects},
    {"SC",  e_stroke_color,               1, e_objects},
    {"SCN", e_stroke_color,               1, e_objects},
    {"sc",  e_fill_color,                 1, e_objects},
    {"scn", e_fill_color,                 1, e_objects},
    {"G",   e_stroke_device_color,        1},
    {"RG",  e_stroke_device_color,        3},
    {"K",   e_stroke_device_color,        4},
    {"g",   e_fill_device_color,          1},
    {"rg",  e_fill_device_color,          3},
    {"k",   e_fill_device_color,          4},

    {"sh",  e_shading,                    1, e_element | e_objects},
    {"Do",  e_xobject,                    1, e_element | e_objects},
    {"BI",  e_none,                       0},
    {"ID",  e_inline_image,               0, e_element | e_objects},
    {"EI",  e_none,                       0},

    {"BMC", e_begin_marked_content,       1, e_container},
    {"BDC", e_begin_marked_content,       2, e_container},
    {"EMC", e_end_marked_content,         0, e_element},
    {"MP",  e_marked_content_point,       1, e_container},
    {"DP",  e_marked_content_point,       2, e_container},
    {"BX",  e_none,                       0},
    {"EX",  e_none,                       0},
    {"PS",  e_none,                       1, e_objects},
};
// clang-format on

constexpr size_t e_max_name_length = 3;

constexpr uint32_t Pack(std::string_view name) {
    uint32_t packed = 0;
    for (const char c : name)
        packed = packed << 8 | static_cast<uint8_t>(c);
    return packed;
}

constexpr uint8_t Hash(uint32_t packed) { return static_cast<uint8_t>(packed * 0x9E3779B1u >> 24); }

struct Slot {
    uint32_t name = 0;
    uint32_t index = 0;
};

/// An operator whose slot is taken has the next free one.
constexpr std::array<Slot, 256> e_slots = [] {
    std::array<Slot, 256> slots{};
    for (uint32_t index = 0; index < std::size(e_operators); ++index) {
        const uint32_t name = Pack(e_operators[index].name);
        uint8_t slot = Hash(name);
        while (slots[slot].name != 0)
            ++slot;
        slots[slot] = {name, index};
    }
    return slots;
}();

size_t CountStartingWith(std::string_view start) {
    return std::ranges::count_if(e_operators, [&](const OperatorSyntax& op) { return op.name.starts_with(start); });
}

}  // namespace

const OperatorSyntax* FindOperator(std::string_view token) {
    if (token.size() > e_max_name_length)
        return nullptr;
    const uint32_t name = Pack(token);
    for (uint8_t slot = Hash(name); e_slots[slot].name != 0; ++slot)
        if (e_slots[slot].name == name)
            return &e_operators[e_slots[slot].index];
    return nullptr;
}

bool IsMisspeltOperator(std::string_view token) {
    if (token.starts_with('n'))
        return false;
    for (size_t length = 1; length <= std::min(token.size(), e_max_name_length); ++length)
        if (CountStartingWith(token.substr(0, length)) == 1)
            return true;
    return false;
}

}  // namespace vnx::PDF
