#pragma once

#include <functional>

#include "PDF/ElementWriter.h"
#include "PDF/IPDFElementReader.h"

namespace vnx::PDF {

/// Gives content back changed. Right after the reader has opened the level and the writer was begun:
///
///     reader.FormBegin();
///     writer.Begin(form);
///     RewriteLevel(reader, writer, [&](Element& element) { writer.WriteElement(&element); });
///
/// `write` gets one element after the other, and may read on by itself; `finish` adds what must come last. Then the
/// level is closed, the writer is ended, and its stream returned. Where the reader has withheld content, the writer
/// isn't ended, so that the old content stays, and the answer is null. What throws closes the level too, and leaves the
/// old content.
SDF::Obj* RewriteLevel(IPDFElementReader& reader, ElementWriter& writer, const std::function<void(Element&)>& write,
                       const std::function<void()>& finish = {});

/// Whether a form shows text in a font, or sets a colour in a space, that it hasn't chosen itself. A reader that begins
/// with the form can't know those of the content which draws it, so that its elements aren't all that the form shows.
bool GoesOnWithState(SDF::Obj& form, SDF::Obj* outer_resources);

}  // namespace vnx::PDF
