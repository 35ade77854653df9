#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

struct InlineImage;

/// What content can ask for. Operators that differ only in how they are written ("f" and "F", "sc" and "scn")
/// are one here. Each comment names the members of `Operation` that it fills, beside its plain numbers.
enum class Operator : uint8_t {
    e_none,

    e_save,
    e_restore,
    e_concat,
    e_line_width,
    e_line_cap,
    e_line_join,
    e_miter_limit,
    e_flatness,
    e_dash,        ///< numbers: the dashes, then the phase
    e_intent,      ///< numbers: the `RenderingIntent`
    e_ext_gstate,  ///< object

    e_move_to,
    e_line_to,
    e_curve_to,
    e_curve_to_v,
    e_curve_to_y,
    e_rect,
    e_close_path,
    e_stroke,
    e_close_stroke,
    e_fill,
    e_even_odd_fill,
    e_fill_stroke,
    e_even_odd_fill_stroke,
    e_close_fill_stroke,
    e_close_even_odd_fill_stroke,
    e_end_path,
    e_clip,
    e_even_odd_clip,

    e_begin_text,
    e_end_text,
    e_char_spacing,
    e_word_spacing,
    e_horizontal_scale,
    e_leading,
    e_text_rise,
    e_text_render_mode,
    e_font,  ///< object
    e_move_line,
    e_move_line_set_leading,
    e_text_matrix,
    e_next_line,
    e_show_text,              ///< text: one string
    e_show_text_array,        ///< text
    e_next_line_show,         ///< text: one string
    e_next_line_show_spaced,  ///< text: one string
    e_glyph_width,
    e_glyph_width_and_box,

    e_stroke_color_space,  ///< object, owner when it is no resource
    e_fill_color_space,
    e_stroke_device_color,
    e_fill_device_color,
    e_stroke_color,
    e_fill_color,
    e_stroke_pattern,  ///< object
    e_fill_pattern,

    e_shading,       ///< object
    e_xobject,       ///< object
    e_inline_image,  ///< image

    e_begin_marked_content,  ///< tag; object when there are properties, owner when they are no resource
    e_marked_content_point,  ///< likewise
    e_end_marked_content,
};

/// One item of a text array: a string, or a number that moves the pen.
struct TextArrayItem {
    std::span<const uint8_t> text;
    double adjustment = 0;
    bool is_text = false;
};

/// An operator with its operands checked and its resource found. Members that it doesn't fill are stale.
struct Operation {
    Operator op = Operator::e_none;
    std::span<const double> numbers;
    std::span<const TextArrayItem> text;
    SDF::Obj* object = nullptr;
    std::shared_ptr<SDF::Obj> owner;
    std::shared_ptr<SDF::Obj> tag;
    std::shared_ptr<const InlineImage> image;
};

/// The operations of one level of content: parsed from its streams, or replayed from a recording.
class OperationSource {
public:
    virtual ~OperationSource() = default;

    /// Null at the end. The operation, and what it points to, is good until the next call.
    virtual const Operation* Next() = 0;
    /// Where the last operation or fault stands; null where that isn't known.
    virtual const SDF::Obj* GetStream() const { return nullptr; }
};

}  // namespace vnx::PDF
