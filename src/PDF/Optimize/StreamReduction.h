#pragma once

namespace vnx::SDF {
class Obj;
class SDFDoc;
}  // namespace vnx::SDF

namespace vnx::PDF::Optimize {

/// References to streams that are the same lead to one of them, and the others are freed.
void MergeDuplicateStreams(SDF::SDFDoc& doc);

/// Streams without a filter, or in a text encoding, become Flate streams.
void CompressStreams(SDF::SDFDoc& doc);

/// `MakeFontsIndirect` for the whole document.
void MakeAllFontsIndirect(SDF::SDFDoc& doc);

enum Owner { e_catalog, e_page, e_form };
/// Erases what the standard doesn't know of such a dictionary, and what only other programs use.
void RemoveCustomEntries(SDF::Obj& dict, Owner owner);

}  // namespace vnx::PDF::Optimize
