#pragma once

#include "PDF/Content/Operation.h"

// One operation as a display list holds it. Nothing is aligned, and only this process ever reads it.
//
//     the operator         1 byte
//     `Field` bits         1 byte, the lowest four counting the numbers
//     the count            4 bytes, if that says `e_many_numbers`
//     the numbers          a float each
//     the object           its address
//     the shared objects   the address of a `SharedOperands`
//     the text             4 bytes of count; each item 4 bytes of length and the bytes, or `e_adjustment` and a float
namespace vnx::PDF::DispRecord {

enum Field : uint8_t { e_many_numbers = 0x0F, e_numbers = 0x0F, e_object = 0x10, e_shared = 0x20, e_text = 0x40 };

inline constexpr uint32_t e_adjustment = UINT32_MAX;

/// What an operation holds that is no part of the document.
struct SharedOperands {
    std::shared_ptr<SDF::Obj> owner;
    std::shared_ptr<SDF::Obj> tag;
    std::shared_ptr<const InlineImage> image;
};

/// The members of an `Operation` that count for an operator.
constexpr unsigned GetFields(Operator op) {
    using enum Operator;
    switch (op) {
        case e_ext_gstate:
        case e_shading:
        case e_xobject:
            return e_object;
        case e_font:
        case e_stroke_pattern:
        case e_fill_pattern:
            return e_numbers | e_object;
        case e_show_text:
        case e_show_text_array:
        case e_next_line_show:
            return e_text;
        case e_next_line_show_spaced:
            return e_numbers | e_text;
        case e_stroke_color_space:
        case e_fill_color_space:
        case e_begin_marked_content:
        case e_marked_content_point:
            return e_object | e_shared;
        case e_inline_image:
            return e_shared;
        default:
            return e_numbers;
    }
}

}  // namespace vnx::PDF::DispRecord
