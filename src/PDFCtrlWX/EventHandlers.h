#pragma once

#include <cstdint>

namespace vnx::PDF {

class Annot;

/// What happens in a viewer, as its host hears of it. Hosts in other languages read these records byte by byte: never
/// change their layout.
struct ViewerMouseEvent {
    int32_t m_x = 0, m_y = 0;  ///< In pixels of the view.
    int32_t m_wheel_rotation = 0, m_wheel_delta = 0, m_lines_per_action = 0;
    uint8_t m_left_down = 0, m_middle_down = 0, m_right_down = 0;
    uint8_t m_control_down = 0, m_shift_down = 0, m_alt_down = 0, m_meta_down = 0, m_cmd_down = 0;
    int32_t m_type = 0;           ///< The place of its handler below.
    int32_t m_window_type = 0;    ///< 0 is the view.
    uint8_t m_after_default = 0;  ///< The viewer has done its part.
};

struct ViewerKeyEvent {
    int32_t m_x = 0, m_y = 0;
    int32_t m_key_code = 0;  ///< That of wxWidgets.
    uint16_t m_unicode = 0;
    uint8_t m_control_down = 0, m_shift_down = 0, m_alt_down = 0, m_meta_down = 0, m_cmd_down = 0;
    int32_t m_type = 0;
    int32_t m_window_type = 0;
    uint8_t m_after_default = 0;
};

/// The picture of the view, for a host that paints over it. The pixels are good during the call.
struct ViewerPicture {
    uint8_t* pixels;  ///< Rows of blue, green, red and a fourth byte that doesn't count.
    int32_t width, height, stride;
};

struct ViewerPaintEvent {
    const ViewerPicture* m_picture = nullptr;
    int32_t m_window_type = 0;
    uint8_t m_after_default = 1;
};

/// A dialog of the viewer is about to open, or has closed.
struct PageOperationNotice {
    enum Code : int32_t { e_before = 18, e_after = 19 };

    int32_t m_code = e_before;
    int32_t m_reserved = 8;  ///< Callers rely on this value: never mend it.
};

struct FindNotice {
    uint8_t m_outcome = 0;  ///< The text was found, or the search was cancelled.
    int32_t m_type = 20;
    int32_t m_window_type = 0;
};

struct AnnotationEditPermissionEvent {
    const Annot* m_annot = nullptr;  ///< Good during the call.
    int32_t m_type = 21;
};

/// The host's procedures. One that returns true has dealt with the event, and the viewer does nothing. Otherwise those
/// for the pointer and the keys are called again when the viewer has done its part.
struct EventHandlers {
    using MouseHandler = bool (*)(const ViewerMouseEvent* event, void* data);
    using KeyHandler = bool (*)(const ViewerKeyEvent* event, void* data);
    using PaintHandler = bool (*)(const ViewerPaintEvent* event, void* data);
    using PageOperationHandler = bool (*)(const PageOperationNotice* notice, void* data);
    using FindHandler = bool (*)(const FindNotice* notice, void* data);
    using PermissionHandler = bool (*)(const AnnotationEditPermissionEvent* event, void* data);

    MouseHandler on_mouse_move = nullptr;
    MouseHandler on_mouse_enter = nullptr;
    MouseHandler on_mouse_leave = nullptr;
    MouseHandler on_mouse_left_down = nullptr;
    MouseHandler on_mouse_left_up = nullptr;
    MouseHandler on_mouse_left_dclick = nullptr;
    MouseHandler on_mouse_right_down = nullptr;
    MouseHandler on_mouse_right_up = nullptr;
    MouseHandler on_mouse_right_dclick = nullptr;
    MouseHandler on_mouse_middle_down = nullptr;
    MouseHandler on_mouse_middle_up = nullptr;
    MouseHandler on_mouse_middle_dclick = nullptr;
    MouseHandler on_mousewheel = nullptr;
    MouseHandler on_context_menu = nullptr;
    KeyHandler on_key_down = nullptr;
    KeyHandler on_key_up = nullptr;
    KeyHandler on_character_entered = nullptr;
    PaintHandler on_paint = nullptr;
    void* on_reserved = nullptr;
    PageOperationHandler on_page_operation = nullptr;
    FindHandler on_find_notice = nullptr;  ///< True: the user needn't be told that there is no such text.
    PermissionHandler on_annot_edit_permission = nullptr;  ///< True: the user may not change that annotation.
    void* user_data = nullptr;
};

/// Held while a dialog is open, so that the host hears of its beginning and of its end.
class DialogNotice {
public:
    explicit DialogNotice(const EventHandlers& handlers) : m_handlers(handlers) { Tell(PageOperationNotice::e_before); }
    DialogNotice(const DialogNotice&) = delete;
    ~DialogNotice() { Tell(PageOperationNotice::e_after); }

private:
    void Tell(PageOperationNotice::Code code) const {
        const PageOperationNotice notice{.m_code = code};
        if (m_handlers.on_page_operation)
            m_handlers.on_page_operation(&notice, m_handlers.user_data);
    }

    const EventHandlers& m_handlers;  ///< The host may change them meanwhile.
};

}  // namespace vnx::PDF
