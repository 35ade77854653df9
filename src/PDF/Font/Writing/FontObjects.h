#pragma once

#include <set>
#include <string>
#include <vector>

#include "Common/ByteSpan.h"
#include "SDF/SDFDoc.h"

/// The objects that every new font is made of. All are indirect.
namespace vnx::PDF::Fnt {

SDF::Obj* CreateFontDict(SDF::SDFDoc& doc, const char* subtype, const std::string& name);

/// A Type 0 font, and its descendant. The caller gives the first its /Encoding.
struct CompositeDicts {
    CompositeDicts(SDF::SDFDoc& doc, const char* descendant_subtype, const std::string& name);

    SDF::Obj* font;
    SDF::Obj* descendant;
};

/// A /CIDSystemInfo with the ordering "Identity".
SDF::Obj* CreateIdentityCollection(SDF::SDFDoc& doc, const char* registry);

SDF::Obj* CreateFlateStream(SDF::SDFDoc& doc, Common::ByteSpan data);
inline SDF::Obj* CreateFlateStream(SDF::SDFDoc& doc, const std::string& text) {
    return CreateFlateStream(doc, Common::AsBytes(text));
}

/// The data of a /CIDSet stream: one bit for each CID up to the largest, the highest bit of a byte first.
std::vector<uint8_t> CidSetToBits(const std::set<uint16_t>& cids);

/// The content writer notes in a font so marked which codes it writes; the next save rebuilds the font from those.
inline void MarkForRebuilding(SDF::Obj& font) { font.PutArray("_Subst"); }

}  // namespace vnx::PDF::Fnt
