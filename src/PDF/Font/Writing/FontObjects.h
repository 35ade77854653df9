#pragma once

#include <array>
#include <map>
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

/// The compressed streams of new fonts, one for all that hold the same: a document that was merged from many has
/// hundreds of fonts that come out alike.
class SharedStreams {
public:
    explicit SharedStreams(SDF::SDFDoc& doc) : m_doc(doc) {}

    SDF::SDFDoc& GetDoc() const { return m_doc; }
    /// What has the same `key` counts as the same.
    SDF::Obj* FindOrCreate(Common::ByteSpan data, Common::ByteSpan key);
    SDF::Obj* FindOrCreate(Common::ByteSpan data) { return FindOrCreate(data, data); }
    SDF::Obj* FindOrCreate(const std::string& text) { return FindOrCreate(Common::AsBytes(text)); }
    /// Before streams are freed.
    void Forget() { m_by_hash.clear(); }

private:
    SDF::SDFDoc& m_doc;
    std::map<std::array<uint8_t, 32>, SDF::Obj*> m_by_hash;
};

/// The data of a /CIDSet stream: one bit for each CID up to the largest, the highest bit of a byte first.
std::vector<uint8_t> CidSetToBits(const std::set<uint16_t>& cids);

/// The content writer notes in a font so marked which codes it writes; the next save rebuilds the font from those.
inline void MarkForRebuilding(SDF::Obj& font) { font.PutArray("_Subst"); }

}  // namespace vnx::PDF::Fnt
