#pragma once

namespace vnx::PDF {

class Annot;
class DialogView;

/// Shows the property dialog that fits the widget of a form field, and stores what the user changes. A field with a new
/// name may get another dictionary: the handle follows. Returns whether the user agreed. Hold no document lock.
bool ShowFieldProperties(DialogView& view, Annot& widget);

}  // namespace vnx::PDF
