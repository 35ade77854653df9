#include "SDF/StreamFilters.h"

#include <algorithm>
#include <climits>
#include <numeric>

#include "Common/Limits.h"
#include "Filters/ASCII85Decode.h"
#include "Filters/ASCIIHexDecode.h"
#include "Filters/CCITTFaxDecode.h"
#include "Filters/DCTDecode.h"
#include "Filters/FilterReader.h"
#include "Filters/FlateDecode.h"
#include "Filters/JBIG2Decode.h"
#include "Filters/JPXDecode.h"
#include "Filters/LZWDecode.h"
#include "Filters/PNGPredictorDecode.h"
#include "Filters/RunLengthDecode.h"
#include "Filters/TIFFPredictorDecode.h"
#include "SDF/DamageNotes.h"
#include "SDF/Null.h"

namespace vnx::SDF {
namespace {

using namespace Filters;
using FilterPtr = std::unique_ptr<Filter>;

// Missing parameters and a missing stream arrive as the null object, in which every key is missing.

template <class Decoder>
FilterPtr Make(FilterPtr input, const Obj&, const Obj&) {
    return std::make_unique<Decoder>(std::move(input));
}

FilterPtr MakeFlate(FilterPtr input, const Obj& parms, const Obj&) {
    return StreamCreatePredictorFilter(parms, std::make_unique<FlateDecode>(std::move(input)));
}

FilterPtr MakeLZW(FilterPtr input, const Obj& parms, const Obj&) {
    const int early_change = parms.FindInt("EarlyChange", 1);
    return StreamCreatePredictorFilter(parms, std::make_unique<LZWDecode>(std::move(input), early_change));
}

FilterPtr MakeDCT(FilterPtr input, const Obj& parms, const Obj& stream) {
    return std::make_unique<DCTDecode>(std::move(input), parms.FindInt("ColorTransform", -1), stream.FindInt("Height"));
}

FilterPtr MakeFax(FilterPtr input, const Obj& parms, const Obj& stream) {
    constexpr int e_any_number = INT_MAX;  // one row that a bad line has garbled must not cost the rest of a fax
    const int rows =
        parms.FindObj("Rows", Obj::e_number) ? std::max(parms.FindInt("Rows"), stream.FindInt("Height")) : 0;
    return std::make_unique<CCITTFaxDecode>(std::move(input), parms.FindInt("K"), parms.FindBool("EndOfLine"),
                                            parms.FindBool("EncodedByteAlign"), parms.FindInt("Columns", 1728), rows,
                                            parms.FindBool("EndOfBlock", true), parms.FindBool("BlackIs1"),
                                            parms.FindInt("DamagedRowsBeforeError", e_any_number));
}

FilterPtr MakeJBIG2(FilterPtr input, const Obj& parms, const Obj& stream) {
    const Obj* globals = parms.FindStream("JBIG2Globals");
    if (globals)
        CheckNoImageFilter(*globals);
    return std::make_unique<JBIG2Decode>(std::move(input), globals ? globals->GetDecodedStream() : nullptr,
                                         std::max(stream.FindInt("Width"), 0), std::max(stream.FindInt("Height"), 0));
}

FilterPtr MakeJPX(FilterPtr input, const Obj&, const Obj& stream) {
    const JPXImageInfo image = stream.IsStream() && describe_jpx_image ? describe_jpx_image(stream) : JPXImageInfo{};
    return std::make_unique<JPXDecode>(std::move(input), image.components, false, image.bits_per_component,
                                       image.as_stored);
}

FilterPtr MakePNG(FilterPtr input, const Obj&, const Obj&) { return decode_png_samples(std::move(input)); }

/// Nothing is left to do: the raw data was decrypted as this filter says.
FilterPtr MakeCrypt(FilterPtr input, const Obj&, const Obj&) { return input; }

struct Decoder {
    std::string_view name, short_name;
    FilterPtr (*make)(FilterPtr input, const Obj& parms, const Obj& stream);
    bool is_for_images;
};

constexpr Decoder decoders[] = {
    {"FlateDecode",     "Fl",          MakeFlate,             false},
    {"LZWDecode",       "LZW",         MakeLZW,               false},
    {"ASCII85Decode",   "A85",         Make<ASCII85Decode>,   false},
    {"ASCIIHexDecode",  "AHx",         Make<ASCIIHexDecode>,  false},
    {"RunLengthDecode", "RL",          Make<RunLengthDecode>, false},
    {"Crypt",           "Crypt",       MakeCrypt,             false},
    {"DCTDecode",       "DCT",         MakeDCT,               true },
    {"CCITTFaxDecode",  "CCF",         MakeFax,               true },
    {"JBIG2Decode",     "JBIG2Decode", MakeJBIG2,             true },
    {"JPXDecode",       "JPXDecode",   MakeJPX,               true },
    {"PNGCompress",     "PNGCompress", MakePNG,               true },
};

const Decoder* FindDecoder(std::string_view name) {
    for (const Decoder& decoder : decoders)
        if (decoder.name == name || decoder.short_name == name)
            return &decoder;
    return nullptr;
}

const Decoder& GetDecoder(std::string_view name) {
    const Decoder* decoder = FindDecoder(name);
    VNX_CHECK(decoder, "Unknown filter");
    return *decoder;
}

/// /Filter and /DecodeParms hold an array, or its one element.
size_t CountItems(const Obj* list) { return !list ? 0 : list->IsArray() ? list->Size() : 1; }

const Obj* GetItem(const Obj* list, size_t index) {
    if (index >= CountItems(list))
        return nullptr;
    return list->IsArray() ? list->GetAt(index) : list;
}

/// Decoders make up what they can't read of a picture.
void WatchImage(Filter& decoder, const Obj& image) {
    const DamageNotes* const notes = image.GetDoc()->GetImpl().FindAttachment<DamageNotes>();
    if (!notes)  // the document is being destroyed
        return;
    const auto note_damage = [notes = *notes, number = image.GetObjNum(), offset = image.GetOffset()]() mutable {
        notes.Add({"The picture's data is damaged, and part of it is missing or wrong", 0, "image", number, offset});
    };
    for (Filter* filter = &decoder; filter; filter = filter->GetAttachedFilter())
        if (auto* const reading = dynamic_cast<ReadingFilter*>(filter))
            reading->SetDamageHandler(note_damage);
}

}  // namespace

std::string_view GetLongFilterName(std::string_view name) {
    const Decoder* const decoder = FindDecoder(name);
    return decoder ? decoder->name : name;
}

FilterPtr StreamCreateDecodeFilter(std::string_view name, const Obj* parms, FilterPtr input, const Obj* stream) {
    const Null none;
    return GetDecoder(name).make(std::move(input), parms ? *parms : none, stream ? *stream : none);
}

FilterPtr StreamCreatePredictorFilter(const Obj& parms, FilterPtr input) {
    const int predictor = parms.FindInt("Predictor", 1);
    if (predictor <= 1)
        return input;
    VNX_CHECK(predictor == 2 || (predictor >= 10 && predictor <= 15), "Unknown predictor function.");

    const int columns = parms.FindInt("Columns", 1);
    const int colors = parms.FindInt("Colors", 1);
    const int bpc = parms.FindInt("BitsPerComponent", 8);
    if (predictor == 2)
        return std::make_unique<TIFFPredictorDecode>(std::move(input), columns, colors, bpc);
    return std::make_unique<PNGPredictorDecode>(std::move(input), columns, colors, bpc);
}

FilterPtr StreamCreateDecodeChain(const Obj* filter, const Obj* parms, FilterPtr input, const Obj* stream,
                                  bool stop_before_last) {
    const size_t count = CountItems(filter);
    VNX_CHECK(count <= Common::Limits::e_max_filters, "Too many filters");
    for (size_t i = 0; i + (stop_before_last ? 1 : 0) < count; ++i)
        input =
            StreamCreateDecodeFilter(GetItem(filter, i)->GetNameView(), GetItem(parms, i), std::move(input), stream);
    if (stream && stream->FindName("Subtype") == "Image" && stream->GetIndirect())
        WatchImage(*input, *stream);
    return input;
}

void MendFilterNames(const Obj& dict) {
    const auto mend = [](Obj* filter) {
        if (filter->IsIndirect() || !filter->IsName() || FindDecoder(filter->GetNameView()))
            return;
        const std::string name(filter->GetNameView());
        for (const Decoder& decoder : decoders)
            if (name.size() == decoder.name.size() && std::inner_product(name.begin(), name.end(), decoder.name.begin(),
                                                                         0, std::plus(), std::not_equal_to()) == 1)
                filter->SetName(decoder.name);
    };
    Obj* filters = dict.HasKey("Filter") ? dict.GetValue("Filter") : nullptr;
    if (filters && !filters->IsIndirect() && filters->IsArray())
        std::ranges::for_each(filters->Elements(), mend);
    else if (filters)
        mend(filters);
}

bool HasImageFilter(const Obj& stream) {
    const Obj* filter = stream.FindObj("Filter");
    for (size_t i = 0; i < CountItems(filter); ++i) {
        const Obj* name = GetItem(filter, i);
        const Decoder* decoder = name && name->IsName() ? FindDecoder(name->GetNameView()) : nullptr;
        if (decoder && decoder->is_for_images)
            return true;
    }
    return false;
}

void CheckNoImageFilter(const Obj& stream) { VNX_CHECK(!HasImageFilter(stream), "Unknown filter"); }

std::vector<uint8_t> ReadDecodedStream(const Obj& stream, uint64_t max_size) {
    const FilterPtr decoder = stream.GetDecodedStream();
    std::vector<uint8_t> data = ReadAll(*decoder, max_size);
    NoteIfCutShort(stream, *decoder);
    return data;
}

bool HasEndedEarly(const Filter& decoder) {
    for (const Filter* filter = &decoder; filter; filter = filter->GetAttachedFilter()) {
        const auto* const flate = dynamic_cast<const FlateDecode*>(filter);
        const auto* const jbig2 = dynamic_cast<const JBIG2Decode*>(filter);
        if ((flate && flate->HasEndedEarly()) || (jbig2 && jbig2->IsDamaged()))
            return true;
    }
    return false;
}

void NoteIfCutShort(const Obj& stream, Filter& decoder) {
    if (HasEndedEarly(decoder))
        NoteDamage(stream, {"The compressed data is damaged or cut short, and what follows is missing"});
}

bool IsCutShort(const Obj& stream) {
    const FilterPtr decoder = stream.GetDecodedStream();
    const uint64_t limit = Common::Limits::max_stream_bytes;  // nobody reads more, and a bomb has no end
    return FilterReader(*decoder).Skip(limit + 1) > limit || HasEndedEarly(*decoder);
}

}  // namespace vnx::SDF
