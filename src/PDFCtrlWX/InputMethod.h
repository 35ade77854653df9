#pragma once

class wxWindow;

namespace vnx::PDF {

/// Hands the key that is being pressed to the control's input method, which may compose in a window of its own. Returns
/// whether that has taken it.
bool IsForInputMethod(const wxWindow& control);

/// For a window that ends with Enter or Escape: Enter first takes what has been composed in it, and Escape drops only
/// that. Where Enter only presses a button, the toolkit asks them itself, and asking twice makes it complain.
void LetInputMethodsEnd(wxWindow& window, bool ends_with_enter = true);

}  // namespace vnx::PDF
