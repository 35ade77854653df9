#pragma once

#include <wx/event.h>

#include "PDFCtrlWX/EventHandlers.h"

namespace vnx::PDF {

/// Calls the host's handler for an event of the window: the one in place `slot`. Returns whether it has dealt with it.
bool TellHost(const EventHandlers& handlers, const wxMouseEvent& event, int slot, bool is_after);
bool TellHost(const EventHandlers& handlers, const wxKeyEvent& event, int slot, bool is_after);

// The way back, for events that the host hands on

wxMouseEvent ToEvent(const ViewerMouseEvent& record, wxEventType type);
wxKeyEvent ToEvent(const ViewerKeyEvent& record, wxEventType type);

}  // namespace vnx::PDF
