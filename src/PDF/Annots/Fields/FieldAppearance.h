#pragma once

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

/// Draws all fields from their values, as the /NeedAppearances of a form asks for.
void RefreshFieldAppearances(SDF::SDFDoc& doc);

}  // namespace vnx::PDF
