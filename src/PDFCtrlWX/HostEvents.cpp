#include "PDFCtrlWX/HostEvents.h"

namespace vnx::PDF {
namespace {

// Hosts read the records by these places.
static_assert(sizeof(EventHandlers) == 23 * sizeof(void*) &&
              offsetof(EventHandlers, on_key_down) == 14 * sizeof(void*));
static_assert(sizeof(ViewerMouseEvent) == 40 && offsetof(ViewerMouseEvent, m_type) == 28);
static_assert(sizeof(PageOperationNotice) == 8 && sizeof(FindNotice) == 12 &&
              offsetof(EventHandlers, on_find_notice) == 20 * sizeof(void*));
static_assert(sizeof(ViewerKeyEvent) == 32 && offsetof(ViewerKeyEvent, m_type) == 20);
static_assert(sizeof(AnnotationEditPermissionEvent) == 16 && offsetof(AnnotationEditPermissionEvent, m_type) == 8 &&
              offsetof(EventHandlers, on_annot_edit_permission) == 21 * sizeof(void*));
static_assert(sizeof(ViewerPaintEvent) == 16);

constexpr EventHandlers::MouseHandler EventHandlers::*mouse_handlers[] = {
    &EventHandlers::on_mouse_move,        &EventHandlers::on_mouse_enter,     &EventHandlers::on_mouse_leave,
    &EventHandlers::on_mouse_left_down,   &EventHandlers::on_mouse_left_up,   &EventHandlers::on_mouse_left_dclick,
    &EventHandlers::on_mouse_right_down,  &EventHandlers::on_mouse_right_up,  &EventHandlers::on_mouse_right_dclick,
    &EventHandlers::on_mouse_middle_down, &EventHandlers::on_mouse_middle_up, &EventHandlers::on_mouse_middle_dclick,
    &EventHandlers::on_mousewheel,        &EventHandlers::on_context_menu,
};
constexpr EventHandlers::KeyHandler EventHandlers::*key_handlers[] = {
    &EventHandlers::on_key_down, &EventHandlers::on_key_up, &EventHandlers::on_character_entered};

template <class Record>
void SetModifiers(Record& record, const wxKeyboardState& state) {
    record.m_control_down = record.m_cmd_down = state.ControlDown();
    record.m_shift_down = state.ShiftDown();
    record.m_alt_down = state.AltDown();
    record.m_meta_down = state.MetaDown();
}

template <class Record>
void GetModifiers(const Record& record, wxKeyboardState& state) {
    state.SetControlDown(record.m_control_down);
    state.SetShiftDown(record.m_shift_down);
    state.SetAltDown(record.m_alt_down);
    state.SetMetaDown(record.m_meta_down);
}

}  // namespace

bool TellHost(const EventHandlers& handlers, const wxMouseEvent& event, int slot, bool is_after) {
    const EventHandlers::MouseHandler handler = handlers.*mouse_handlers[slot];
    if (!handler)
        return false;
    ViewerMouseEvent record{.m_x = event.GetX(),
                            .m_y = event.GetY(),
                            .m_wheel_rotation = event.GetWheelRotation(),
                            .m_wheel_delta = event.GetWheelDelta(),
                            .m_lines_per_action = event.GetLinesPerAction(),
                            .m_left_down = event.LeftIsDown(),
                            .m_middle_down = event.MiddleIsDown(),
                            .m_right_down = event.RightIsDown(),
                            .m_type = slot,
                            .m_after_default = is_after};
    SetModifiers(record, event);
    return handler(&record, handlers.user_data);
}

bool TellHost(const EventHandlers& handlers, const wxKeyEvent& event, int slot, bool is_after) {
    const EventHandlers::KeyHandler handler = handlers.*key_handlers[slot - 14];
    if (!handler)
        return false;
    ViewerKeyEvent record{.m_x = event.GetX(),
                          .m_y = event.GetY(),
                          .m_key_code = event.GetKeyCode(),
                          .m_unicode = static_cast<uint16_t>(event.GetUnicodeKey()),
                          .m_type = slot,
                          .m_after_default = is_after};
    SetModifiers(record, event);
    return handler(&record, handlers.user_data);
}

wxMouseEvent ToEvent(const ViewerMouseEvent& record, wxEventType type) {
    wxMouseEvent event(type);
    event.SetPosition(wxPoint(record.m_x, record.m_y));
    event.SetLeftDown(record.m_left_down);
    event.SetMiddleDown(record.m_middle_down);
    event.SetRightDown(record.m_right_down);
    event.m_wheelRotation = record.m_wheel_rotation;
    event.m_wheelDelta = record.m_wheel_delta;
    event.m_linesPerAction = record.m_lines_per_action;
    GetModifiers(record, event);
    return event;
}

wxKeyEvent ToEvent(const ViewerKeyEvent& record, wxEventType type) {
    wxKeyEvent event(type);
    event.m_x = record.m_x;
    event.m_y = record.m_y;
    event.m_keyCode = record.m_key_code;
    event.m_uniChar = record.m_unicode;
    GetModifiers(record, event);
    return event;
}

}  // namespace vnx::PDF
