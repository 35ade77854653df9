#include "PDF/Content/InlineImageReader.h"

#include <algorithm>
#include <optional>

#include "Common/ByteSpan.h"
#include "Common/Limits.h"
#include "Filters/CodedGeometry.h"
#include "Filters/FilterReader.h"
#include "Filters/MemoryFilter.h"
#include "PDF/GState.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"
#include "SDF/Dict.h"
#include "SDF/Name.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/Parser/CharClass.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF {
namespace {

using Common::ByteSpan;
using SDF::Obj;

constexpr struct {
    std::string_view short_key, key;
} e_abbreviations[] = {
    {"W",   "Width"           },
    {"H",   "Height"          },
    {"BPC", "BitsPerComponent"},
    {"CS",  "ColorSpace"      },
    {"D",   "Decode"          },
    {"DP",  "DecodeParms"     },
    {"F",   "Filter"          },
    {"IM",  "ImageMask"       },
    {"I",   "Interpolate"     },
};

constexpr std::string_view e_pdfa_filters[] = {"FlateDecode",    "Fl",  "ASCIIHexDecode",  "AHx",
                                               "ASCII85Decode",  "A85", "RunLengthDecode", "RL",
                                               "CCITTFaxDecode", "CCF", "DCTDecode",       "DCT"};

/// Zeros make up for missing samples, but a few bytes of content can't ask for any number of them.
constexpr size_t e_max_padding = 1 << 20;
/// JPEG decoders make up what is missing too. Whole data has at least a byte for so many samples.
constexpr size_t e_max_jpeg_ratio = 4096;
/// How far behind unfiltered samples the "EI" is looked for.
constexpr size_t e_max_trailing_bytes = 4096;

// The dictionary

/// With the full keys. Where a key stands in both forms, the short one counts.
void ReadDictionary(const OperandStack& operands, Obj& dict) {
    const auto pairs = operands.All();
    VNX_CHECK(pairs.size() % 2 == 0, "Invalid inline image dictionary.");
    for (size_t i = 0; i < pairs.size(); i += 2) {
        const std::string_view key = operands.GetName(pairs[i]);
        if (SDF::ObjPtr value = operands.MakeObj(pairs[i + 1]); !value->IsNull())  // null is the same as nothing
            dict.Put(key, std::move(value));
    }
    for (const auto& [short_key, key] : e_abbreviations)
        if (SDF::ObjPtr value = dict.Take(short_key))
            dict.Put(key, std::move(value));
}

void ReadColorSpace(Obj& dict, const ContentResources& resources, InlineImage& image) {
    image.owned_color_space = dict.Take("ColorSpace");
    image.color_space = image.owned_color_space.get();
    if (image.is_mask)
        return;
    if (!image.color_space) {
        image.components = image.bits_per_component == 1 ? 1 : 3;
        return;
    }
    if (ColorSpace::GetType(image.color_space) == ColorSpace::e_null) {
        const Obj* name = image.color_space->IsArray() ? image.color_space->GetAt(0) : image.color_space;
        image.color_space = resources.GetResource("ColorSpace", name->GetNameView());
    }
    image.components =
        std::max(1, ColorSpace::GetComponentNum(ColorSpace::GetType(image.color_space), image.color_space));
}

void ReadParameters(Obj& dict, const ContentResources& resources, InlineImage& image) {
    image.is_mask = dict.FindBool("ImageMask");
    image.width = dict.FindInt("Width", -1);
    image.height = dict.FindInt("Height", -1);
    image.bits_per_component = image.is_mask ? 1 : dict.FindInt("BitsPerComponent", -1);
    VNX_CHECK(image.width >= 0, "Inline image is missing W");
    VNX_CHECK(image.height >= 0, "Inline image is missing H");
    VNX_CHECK(image.bits_per_component > 0, "Inline image is missing BPC");

    image.interpolate = dict.FindBool("Interpolate");
    if (const std::string_view intent = dict.FindName("Intent"); !intent.empty())
        image.intent = GState::GetRenderingIntentType(intent);
    if (dict.FindArray("Decode"))
        image.decode = dict.Take("Decode");
    ReadColorSpace(dict, resources, image);
}

void CheckFilter(std::string_view name, const Obj* content) {
    if (content && (name == "LZWDecode" || name == "LZW"))
        SDF::PDFA::AddErrorRef(SDF::PDFA::e_PDFA1_10_1, content);
    else if (content && std::ranges::find(e_pdfa_filters, name) == std::end(e_pdfa_filters))
        SDF::PDFA::AddErrorRef(SDF::PDFA::e_PDFA1_10_3, content);
    VNX_CHECK(name != "JBIG2Decode", "JBIG2 filter is not allowed for inline images.");
}

/// Checks each, and tells whether there are any.
bool CheckFilters(const Obj& dict, const Obj* content) {
    Obj* const entry = dict.FindObj("Filter");
    if (!entry || !(entry->IsName() || entry->IsArray()))
        return false;
    for (const Obj* filter : OneOrMany(entry))
        CheckFilter(filter->GetNameView(), content);
    return !OneOrMany(entry).empty();
}

// The data

bool IsEndMarkAt(ByteSpan data, size_t position) {
    const std::string_view rest = Common::AsText(data.subspan(position));
    return rest.starts_with("EI") && (rest.size() == 2 || SDF::CharClass::EndsToken(rest[2]));
}

/// The position behind an "EI" that only white space parts from `position`.
std::optional<size_t> MatchEndMark(ByteSpan data, size_t position) {
    while (position < data.size() && SDF::CharClass::IsWhiteSpace(data[position]))
        ++position;
    return IsEndMarkAt(data, position) ? std::optional(position + 2) : std::nullopt;
}

/// The position behind the first "EI" from `position` on that is followed by what looks like operators, not samples.
std::optional<size_t> SearchEndMark(ByteSpan data, size_t position) {
    const auto is_text = [](uint8_t c) { return (c >= ' ' && c <= '~') || c == '\n' || c == '\r' || c == '\t'; };
    for (; (position = Common::AsText(data).find("EI", position)) != std::string_view::npos; position += 2) {
        const ByteSpan after = data.subspan(position + 2);
        if (IsEndMarkAt(data, position) && std::ranges::all_of(after.first(std::min<size_t>(after.size(), 8)), is_text))
            return position + 2;
    }
    return {};
}

/// Each of the two returns how much of the data belongs to the image, its "EI" included.
size_t CopySamples(ByteSpan data, size_t size, std::vector<uint8_t>& samples) {
    size = std::min(size, data.size());
    samples.assign(data.begin(), data.begin() + size);
    if (const auto end = MatchEndMark(data, size))
        return *end;
    return SearchEndMark(data.first(std::min(data.size(), size + e_max_trailing_bytes)), size).value_or(size);
}

size_t DecodeSamples(const Obj& dict, ByteSpan data, size_t size, std::vector<uint8_t>& samples) {
    const auto decoder = SDF::StreamCreateDecodeChain(dict.FindObj("Filter"), dict.FindObj("DecodeParms"),
                                                      std::make_unique<Filters::ExtBufInputFilter>(data), &dict);
    Filters::FilterReader reader(*decoder);
    while (samples.size() < size && !reader.Window().empty()) {
        const ByteSpan piece = reader.Window().first(std::min(reader.Window().size(), size - samples.size()));
        samples.insert(samples.end(), piece.begin(), piece.end());
        reader.Advance(piece.size());
    }

    // Not every decoder stops exactly at the end of its data, nor does all data say where it ends.
    std::optional<size_t> end;
    SDF::SurviveDamage([&] {
        reader.Skip(Common::Limits::e_max_inline_image_surplus);
        reader.FlushAll();
        end = MatchEndMark(data, std::min<size_t>(decoder->GetSourceFilter()->Tell(), data.size()));
    });
    return end ? *end : SearchEndMark(data, 0).value_or(data.size());
}

/// All 0 unless the data is JPEG or JPEG 2000 with a header that can be read.
Filters::CodedGeometry ReadCodedGeometry(const Obj& dict, ByteSpan data, const InlineImage& image) {
    Obj* const filter = dict.FindObj("Filter");
    const std::string_view codec = OneOrMany(filter).back()->GetNameView();
    Filters::CodedGeometry geometry;
    if (codec != "DCT" && codec != "DCTDecode" && codec != "JPXDecode")
        return geometry;
    SDF::SurviveDamage([&] {
        const auto coded =
            SDF::StreamCreateDecodeChain(dict.FindObj("Filter"), dict.FindObj("DecodeParms"),
                                         std::make_unique<Filters::ExtBufInputFilter>(data), &dict, true);
        if (codec == "JPXDecode") {
            geometry = Filters::CodedGeometry::OfJPX(*coded);
            geometry.colors = 3;  // its decoder knows of no colour space here, and delivers RGB
        } else {
            geometry = Filters::CodedGeometry::OfJPEG(*coded, image.height);
            // Data of the stated width is often padded to whole blocks, or cut short: its rows keep their places.
            if (geometry.width == image.width)
                geometry.height = image.height;
        }
    });
    return geometry;
}

/// What coded data says of itself holds over the dictionary. A device space stands in for one that doesn't fit.
void FollowCodedData(const Obj& dict, ByteSpan data, InlineImage& image) {
    const Filters::CodedGeometry coded = ReadCodedGeometry(dict, data, image);
    if (coded.width <= 0 || coded.height <= 0 || image.is_mask)
        return;
    const size_t size = ImageGeometry(coded.width, coded.height, coded.colors, 8).GetDataSize();
    VNX_CHECK(size <= e_max_padding || size / e_max_jpeg_ratio <= SearchEndMark(data, 0).value_or(data.size()),
              "Inline image is missing data");
    image.width = coded.width;
    image.height = coded.height;
    image.bits_per_component = 8;
    if (image.color_space && image.components == coded.colors)
        return;
    if (const char* name = coded.colors == 1   ? "DeviceGray"
                           : coded.colors == 3 ? "DeviceRGB"
                           : coded.colors == 4 ? "DeviceCMYK"
                                               : nullptr) {
        image.owned_color_space = std::make_shared<SDF::Name>(name);
        image.color_space = image.owned_color_space.get();
        image.components = coded.colors;
        image.decode = nullptr;
    }
}

size_t GetDataSize(const InlineImage& image) {
    const size_t size =
        ImageGeometry(image.width, image.height, image.components, image.bits_per_component).GetDataSize();
    VNX_CHECK(size <= Common::Limits::e_max_inline_image_bytes, "Inline image is too large");
    return size;
}

/// One byte of white space follows "ID". Some writers take CR LF for one.
void SkipSeparator(SDF::Lexer& lexer, std::optional<size_t> unfiltered_size) {
    if (lexer.GetByte() != '\r')
        return;
    const std::string_view data = Common::AsText(lexer.GetWindow());
    if (!unfiltered_size || !data.substr(std::min(*unfiltered_size, data.size())).starts_with("\rEI"))
        lexer.SkipByte('\n');
}

}  // namespace

std::shared_ptr<const InlineImage> ReadInlineImage(const OperandStack& operands, SDF::Lexer& lexer,
                                                   const ContentResources& resources, const Obj* content) {
    auto image = std::make_shared<InlineImage>();
    size_t size = 0;
    try {
        SDF::Dict dict;
        ReadDictionary(operands, dict);
        ReadParameters(dict, resources, *image);

        const bool is_filtered = CheckFilters(dict, content);
        SkipSeparator(lexer, is_filtered ? std::nullopt : std::optional(GetDataSize(*image)));
        if (is_filtered)
            FollowCodedData(dict, lexer.GetWindow(), *image);
        size = GetDataSize(*image);
        lexer.Advance(is_filtered ? DecodeSamples(dict, lexer.GetWindow(), size, image->samples)
                                  : CopySamples(lexer.GetWindow(), size, image->samples));
    } catch (const Common::Exception&) {
        lexer.Advance(SearchEndMark(lexer.GetWindow(), 0).value_or(lexer.GetWindow().size()));
        throw;
    }
    VNX_CHECK(size - image->samples.size() <= std::max(e_max_padding, image->samples.size()),
              "Inline image is missing data");
    image->samples.resize(size);
    return image;
}

}  // namespace vnx::PDF
