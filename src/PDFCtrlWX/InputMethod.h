#pragma once

class wxWindow;

namespace vnx::PDF {

/// Hands the key that is being pressed to the control's input method, which may compose in a window of its own. Returns
/// whether that has taken it.
bool IsForInputMethod(const wxWindow& control);

/// For a window that ends with Enter or Escape: Enter first takes what has been composed in it, and Escape drops only
/// that.
void LetInputMethodsEnd(wxWindow& window);

}  // namespace vnx::PDF
