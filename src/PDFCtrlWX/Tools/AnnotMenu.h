#pragma once

#include <string>

class wxMenu;
class wxPoint;

namespace vnx::PDF {

class Annot;
class PDFViewWX;

/// Appends what the user can do with the annotation at a point of the view. Without one it appends nothing.
void AppendAnnotMenu(wxMenu& menu, PDFViewWX& view, wxPoint point);

/// What the configuration calls the model for new annotations like this one. Empty: there is none.
std::string GetModelName(const Annot& annot);

}  // namespace vnx::PDF
