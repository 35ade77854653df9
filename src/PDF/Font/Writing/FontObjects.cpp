#include "PDF/Font/Writing/FontObjects.h"

#include "Crypto/SHA2.h"
#include "Filters/Deflater.h"

namespace vnx::PDF::Fnt {

SDF::Obj* CreateFontDict(SDF::SDFDoc& doc, const char* subtype, const std::string& name) {
    SDF::Obj* font = doc.CreateIndirectDict();
    font->PutName("Type", "Font");
    font->PutName("Subtype", subtype);
    font->PutName("BaseFont", name);
    return font;
}

CompositeDicts::CompositeDicts(SDF::SDFDoc& doc, const char* descendant_subtype, const std::string& name)
    : font(CreateFontDict(doc, "Type0", name)), descendant(CreateFontDict(doc, descendant_subtype, name)) {
    font->PutArray("DescendantFonts")->PushBack(descendant);
}

SDF::Obj* CreateIdentityCollection(SDF::SDFDoc& doc, const char* registry) {
    SDF::Obj* info = doc.CreateIndirectDict();
    info->PutString("Registry", registry);
    info->PutString("Ordering", "Identity");
    info->PutNumber("Supplement", 0);
    return info;
}

SDF::Obj* CreateFlateStream(SDF::SDFDoc& doc, Common::ByteSpan data) {
    SDF::Obj* stream = doc.CreateIndirectStream(Filters::FlateCompress(data));
    stream->PutName("Filter", "FlateDecode");
    return stream;
}

SDF::Obj* SharedStreams::FindOrCreate(Common::ByteSpan data, Common::ByteSpan key) {
    SDF::Obj*& stream = m_by_hash[Common::Sha256(key)];
    return stream ? stream : stream = CreateFlateStream(m_doc, data);
}

std::vector<uint8_t> CidSetToBits(const std::set<uint16_t>& cids) {
    std::vector<uint8_t> bits(cids.empty() ? 0 : *cids.rbegin() / 8 + 1);
    for (const uint16_t cid : cids)
        bits[cid / 8] |= 0x80 >> (cid % 8);
    return bits;
}

}  // namespace vnx::PDF::Fnt
