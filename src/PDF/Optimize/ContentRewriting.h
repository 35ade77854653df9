#pragma once

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {
class PDFDoc;
}

namespace vnx::PDF::Optimize {

// Write content anew, with the fewest operators and only the resources that it uses. What would grow stays as it is,
// and so does what can't be read whole, or goes on with the font or colour space of what draws it.

void RewritePages(PDFDoc& doc);
void RewriteForm(SDF::Obj& form, SDF::Obj* outer_resources);

}  // namespace vnx::PDF::Optimize
