#pragma once

#include <string>

#include "PDF/Annots/Widget.h"

// The appearances of push buttons, check boxes and radio buttons, drawn in page space from their /MK.
namespace vnx::PDF::Annots {

/// The /AS that a check box or radio button should have. Where it has a sound one, that stays, whatever its value.
std::string ChooseButtonState(const Widget& widget);

/// Stores new appearances: of a check box or radio button those for on and for off. Other fields are left alone, and
/// so is a push button with neither colours nor a caption, and one that shows an icon.
void RefreshButtonAppearance(Widget widget, bool active_state_only = false);

/// A new form in `doc` that shows the button as it stands now. The widget is only read. Null: nothing to show.
SDF::Obj* CreateButtonAppearance(const Widget& widget, SDF::SDFDoc& doc);

}  // namespace vnx::PDF::Annots
