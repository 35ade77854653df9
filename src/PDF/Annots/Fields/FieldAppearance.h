#pragma once

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

/// Draws all fields from their values, as the /NeedAppearances of a form asks for. False: other programs may show
/// more, since the form is too large, or some of its texts and ticks are missing.
bool RefreshFieldAppearances(SDF::SDFDoc& doc);

/// Before a save. While a form has /NeedAppearances, other programs show no signatures. So if the save signs, this
/// draws all fields, and takes the entry away. False: it stays, as others may show more, or somebody has signed the
/// form already, and any change may count against that.
bool DrawFormToSign(SDF::SDFDoc& doc);

}  // namespace vnx::PDF
