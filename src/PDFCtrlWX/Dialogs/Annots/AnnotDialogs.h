#pragma once

namespace vnx::PDF {

class Annot;
class DialogView;
class Rect;
struct AnnotDialogData;
class PropertyPage;

/// Shows the property dialog that fits the annotation, and stores what the user changes. Hold no document lock.
/// Some looks depend on the page, which many annotations don't name: then `page_num` helps.
void ShowAnnotProperties(DialogView& view, const Annot& annot, int page_num = 0);

/// Asks what a link on a page shall look like and do, and makes it. `pattern`, the link that new ones are like, may be
/// null. Returns the link; one that isn't valid when the user cancels.
Annot CreateLinkWithDialog(DialogView& view, int page_num, const Rect& rect, const Annot& pattern);

}  // namespace vnx::PDF
