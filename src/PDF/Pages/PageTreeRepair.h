#pragma once

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

/// A file that had to be repaired may have lost its catalog, or nodes of its page tree, but not the pages below them: a
/// download that was cut off, for example. This puts such pages back into the tree, in the order of their numbers.
void RepairPageTree(SDF::SDFDoc& doc);

}  // namespace vnx::PDF
