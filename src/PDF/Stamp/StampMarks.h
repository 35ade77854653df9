#pragma once

#include "PDF/Page.h"

namespace vnx::SDF {
class SDFDoc;
}

/// The marks by which stamps are found again, also in files that were saved.
namespace vnx::PDF::Stamp {

/// Of a content stream or a layer.
void MarkStamp(SDF::Obj& dict);
/// Of the form or image that is drawn.
void MarkStampObject(SDF::Obj& xobject);

/// Removes what other programs have noted about a form.
void ErasePrivateData(SDF::Obj& form);

/// Gives the form or image a new layer, which viewers switch by these two settings.
void AddStampLayer(SDF::SDFDoc& doc, SDF::Obj& xobject, bool shows_on_screen, bool shows_on_print);
/// Takes the layers of all stamps off the document's lists.
void RemoveStampLayers(SDF::SDFDoc& doc);

bool HasStamps(const Page& page);
/// Whether a stream of the page's content is marked.
bool HasStampContent(const Page& page);
/// Also where the content was written anew, as a redaction does, and has lost its marks. Reads it for that.
bool DrawsStamps(const Page& page);
/// False for a page whose content can't hold stamps. Where other pages are to keep theirs, what they share with this
/// one isn't changed.
bool RemoveStamps(const Page& page, bool others_keep_theirs);

}  // namespace vnx::PDF::Stamp
