#include "PDF/Optimize/StreamReduction.h"

#include <libdeflate.h>

#include <algorithm>
#include <array>
#include <map>
#include <span>
#include <unordered_map>

#include "Filters/Deflater.h"
#include "Filters/FilterReader.h"
#include "PDF/Font/Writing/GlyphFontEmbedder.h"
#include "PDF/Stamp/StampMarks.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/ObjEquality.h"
#include "SDF/PrivateData.h"
#include "SDF/Save/SavedObjects.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF::Optimize {

using SDF::Indirect;
using SDF::Obj;

namespace {

/// The objects that the document has now. What can't be read is left out.
std::vector<Indirect*> LoadObjects(SDF::SDFDoc& doc) {
    std::vector<Indirect*> records;
    for (Indirect* record : doc.GetImpl().GetXRef().Records())
        if (record && !record->IsFree())
            records.push_back(record);
    std::erase_if(records, [](Indirect* record) { return !SDF::LoadIfSound(*record); });
    return records;
}

std::vector<Indirect*> LoadStreams(SDF::SDFDoc& doc) {
    std::vector<Indirect*> records = LoadObjects(doc);
    std::erase_if(records, [](const Indirect* record) { return !record->IsStream() || SDF::IsFileStructure(*record); });
    return records;
}

// ---- Duplicates

uint32_t GetChecksum(const Obj& stream) {
    std::array<uint8_t, 1024> start;
    const auto data = stream.GetRawStream(true);
    return libdeflate_crc32(0, start.data(), Filters::FilterReader(*data).Read(start));
}

bool HaveEqualData(const Obj& left, const Obj& right) {
    const auto left_data = left.GetRawStream(true), right_data = right.GetRawStream(true);
    Filters::FilterReader left_reader(*left_data), right_reader(*right_data);
    std::array<uint8_t, 4096> a, b;
    for (;;) {
        const size_t size = left_reader.Read(a);
        if (right_reader.Read(b) != size || !std::equal(a.begin(), a.begin() + size, b.begin()))
            return false;
        if (size < a.size())
            return true;
    }
}

/// Layers are not the same because they look the same.
bool IsLayer(const Obj& value) {
    const std::string_view type = value.FindName("Type");
    return type == "OCG" || type == "OCMD";
}

std::vector<SDF::DictEntry> GetEntries(const Obj& stream) {
    std::vector<SDF::DictEntry> entries;
    for (const SDF::DictEntry entry : stream.Entries()) {
        // The names of images and forms are a relic that nobody reads.
        const bool is_relic = entry.key->IsName("Name") && stream.FindName("Type") == "XObject";
        if (!is_relic && !entry.key->IsName("Length"))
            entries.push_back(entry);
    }
    return entries;
}

bool HaveEqualEntries(const Obj& left, const Obj& right, uint64_t& budget) {
    return std::ranges::equal(GetEntries(left), GetEntries(right), [&](const auto& a, const auto& b) {
        return a.key->GetNameView() == b.key->GetNameView() && SDF::HaveEqualValue(*a.value, *b.value, budget, IsLayer);
    });
}

bool AreEqual(const Obj& left, const Obj& right, uint64_t& budget) {
    bool are_equal = false;
    SDF::SurviveDamage(left, [&] { are_equal = HaveEqualData(left, right) && HaveEqualEntries(left, right, budget); });
    return are_equal;
}

using Replacements = std::unordered_map<const Obj*, Obj*>;

Replacements FindDuplicates(std::span<Indirect* const> streams) {
    constexpr size_t max_candidates = 11;
    // Forms that draw each other in a long row would each be followed to its end. Three thousand statements of a bank,
    // each with fonts and a logo of its own, take two million; beyond that, equal streams may stay, which costs some
    // bytes.
    uint64_t budget = 10'000'000 + 1000 * streams.size();
    std::map<std::pair<uint32_t, uint64_t>, std::vector<Indirect*>> buckets;
    Replacements replacements;
    for (Indirect* stream : streams) {
        SDF::SurviveDamage(*stream, [&] {
            auto& candidates = buckets[{GetChecksum(*stream), stream->GetRawStreamLength()}];
            const auto same = std::ranges::find_if(
                candidates, [&](const Indirect* candidate) { return AreEqual(*candidate, *stream, budget); });
            if (same != candidates.end())
                replacements[stream] = *same;
            else if (candidates.size() < max_candidates)
                candidates.push_back(stream);
        });
    }
    return replacements;
}

/// In a direct object and all that lies in it, which the parser has kept from nesting too deeply.
void ReplaceReferences(Obj& direct, const Replacements& replacements) {
    const auto find = [&](const Obj* value) -> Obj* {
        const auto found = replacements.find(value);
        return found != replacements.end() ? found->second : nullptr;
    };
    if (direct.IsArray()) {
        for (size_t i = 0; i < direct.Size(); ++i) {
            if (Obj* const replacement = find(direct.GetAt(i)))
                direct.Replace(i, replacement);
            else if (!direct.GetAt(i)->IsIndirect())
                ReplaceReferences(*direct.GetAt(i), replacements);
        }
    } else if (direct.HasDict()) {
        for (SDF::DictIterator entry = direct.DictBegin(); entry.HasNext(); entry.Next()) {
            if (Obj* const replacement = find(entry.Value()))
                direct.Replace(entry, replacement);
            else if (!entry.Value()->IsIndirect())
                ReplaceReferences(*entry.Value(), replacements);
        }
    }
}

// ---- Coding

bool IsBadlyCoded(const Obj& stream) {
    const Obj* filter = stream.FindObj("Filter");
    if (filter && filter->IsArray())
        filter = filter->Size() == 1 ? filter->GetAt(0) : filter;
    return !filter || filter->IsName("ASCIIHexDecode") || filter->IsName("ASCII85Decode");
}

// ---- Entries

constexpr std::string_view e_catalog_keys[] = {"Type",
                                               "Version",
                                               "Extensions",
                                               "Pages",
                                               "PageLabels",
                                               "Names",
                                               "Dests",
                                               "PageMode",
                                               "Outlines",
                                               "PageLayout",
                                               "OpenAction",
                                               "Threads",
                                               "AA",
                                               "URI",
                                               "AcroForm",
                                               "Metadata",
                                               "StructTreeRoot",
                                               "MarkInfo",
                                               "Lang",
                                               "SpiderInfo",
                                               "OutputIntents",
                                               "Perms",
                                               "Legal",
                                               "Requirements",
                                               "Collection",
                                               "OCProperties",
                                               "NeedsRendering",
                                               "ViewerPreferences",
                                               "AF",
                                               SDF::e_private_dict_key};
constexpr std::string_view e_page_keys[] = {"Type",
                                            "Parent",
                                            "LastModified",
                                            "Resources",
                                            "MediaBox",
                                            "CropBox",
                                            "BleedBox",
                                            "TrimBox",
                                            "ArtBox",
                                            "BoxColorInfo",
                                            "Contents",
                                            "Rotate",
                                            "Group",
                                            "Dur",
                                            "Trans",
                                            "Annots",
                                            "AA",
                                            "Metadata",
                                            "StructParents",
                                            "ID",
                                            "PZ",
                                            "Tabs",
                                            "VP",
                                            "PresSteps",
                                            "UserUnit",
                                            "SeparationInfo",
                                            "TemplateInstantiated",
                                            "AF"};
constexpr std::string_view e_form_keys[] = {
    "Length",       "Filter",       "DecodeParms",   "F",      "FFilter",   "FDecodeParms", "DL",  "Type",
    "Subtype",      "FormType",     "BBox",          "Matrix", "Resources", "Group",        "Ref", "Metadata",
    "LastModified", "StructParent", "StructParents", "OPI",    "OC",        "Name",         "AF"};

}  // namespace

void MergeDuplicateStreams(SDF::SDFDoc& doc) {
    const Replacements replacements = FindDuplicates(LoadStreams(doc));
    if (replacements.empty())
        return;
    for (const Indirect* record : LoadObjects(doc))
        ReplaceReferences(*record->Resolve(), replacements);
}

void CompressStreams(SDF::SDFDoc& doc) {
    constexpr uint64_t min_size = 100;
    constexpr int e_best_level = 9;
    for (Indirect* stream : LoadStreams(doc)) {
        SDF::SurviveDamage(*stream, [&] {
            if (stream->GetRawStreamLength() < min_size || !IsBadlyCoded(*stream) || stream->FindObj("F") ||
                stream->FindName("Type") == "Metadata")
                return;
            const std::vector<uint8_t> data = Filters::FlateCompress(SDF::ReadDecodedStream(*stream), e_best_level);
            if (data.size() >= stream->GetRawStreamLength())
                return;
            stream->SetStreamData(data.data(), data.size());
            stream->PutName("Filter", "FlateDecode");
        });
    }
}

void MakeAllFontsIndirect(SDF::SDFDoc& doc) {
    for (Indirect* record : LoadObjects(doc))
        if (record->HasDict()) {
            MakeFontsIndirect(record);  // resources may be an object of their own
            MakeFontsIndirect(record->FindDict("Resources"));
        }
}

void RemoveCustomEntries(Obj& dict, Owner owner) {
    const std::span<const std::string_view> allowed =
        owner == e_catalog ? std::span<const std::string_view>(e_catalog_keys)
        : owner == e_page  ? std::span<const std::string_view>(e_page_keys)
                           : std::span<const std::string_view>(e_form_keys);
    std::vector<std::string> custom;
    for (const auto [key, value] : dict.Entries())
        if (std::ranges::find(allowed, key->GetNameView()) == allowed.end())
            custom.emplace_back(key->GetNameView());
    for (const std::string& key : custom)
        if (owner == e_form && key == "PieceInfo")
            Stamp::ErasePrivateData(dict);
        else
            dict.Erase(key);
}

}  // namespace vnx::PDF::Optimize
