#include "Filters/JBIG2/PageDecoder.h"

#include <algorithm>

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Common/Damage.h"
#include "Common/Limits.h"

namespace vnx::Filters::JBIG2 {
namespace {

/// 7.3. A region of these types is kept for a later refinement; 2 or 3 more, and it is drawn at once.
enum SegmentType {
    e_symbol_dictionary = 0,
    e_text_region = 4,
    e_pattern_dictionary = 16,
    e_halftone_region = 20,
    e_generic_region = 36,
    e_refinement_region = 40,
    e_page_information = 48,
    e_table = 53,
};

constexpr uint32_t e_unknown = 0xFFFFFFFF;
constexpr size_t e_region_fields_size = 17;
constexpr size_t e_shortest_header = 11;
/// The regions of a page overlap, and may be refined more than once.
constexpr uint64_t e_passes_over_page = 16;

/// For dictionaries, and for a page that is larger than its image. Symbols take a byte for some hundred pixels.
uint64_t CountSparePixels(size_t data_size) {
    constexpr uint64_t e_least = 16 << 20, e_per_byte = 4096;
    return std::min<uint64_t>(e_least + e_per_byte * data_size, Common::Limits::max_stream_bytes);
}

/// 7.2.7: a generic region of unknown length ends with a marker and its true number of rows.
size_t FindLength(std::span<const uint8_t> data) {
    using namespace std::string_view_literals;
    const bool is_mmr = Common::ReadBigEndian(data, e_region_fields_size, 1) & 1;
    const size_t marker = Common::AsText(data).find(is_mmr ? "\0\0"sv : "\xFF\xAC"sv, e_region_fields_size + 1);
    return marker == std::string_view::npos ? data.size() : marker + 6;
}

Bitmap DecodeGenericRegion(Segment& segment, int64_t width, int64_t height) {
    Flags flags(segment.input.Read(8));
    const bool is_mmr = flags.Take();
    const unsigned template_number = flags.Take(2);
    const bool marks_repeated_rows = flags.Take(), is_extended = flags.Take();
    GenericCoding coding(is_extended && template_number == 0 ? GenericCoding::e_extended_template : template_number);
    coding.marks_repeated_rows = marks_repeated_rows;
    Bitmap bitmap(width, height, segment.budget);
    if (is_mmr) {
        DecodeMMR(segment.input.Rest(), bitmap);
        return bitmap;
    }
    coding.ReadAdaptivePixels(segment.input);
    ArithmeticDecoder decoder(segment.input.Rest());
    coding.Decode(decoder, bitmap);
    return bitmap;
}

Bitmap DecodeRefinementRegion(Segment& segment, int64_t width, int64_t height, const Bitmap& reference) {
    Flags flags(segment.input.Read(8));
    RefinementCoding coding(flags.Take());
    coding.marks_typical_rows = flags.Take();
    coding.ReadAdaptivePixels(segment.input);
    Bitmap bitmap(width, height, segment.budget);
    ArithmeticDecoder decoder(segment.input.Rest());
    coding.Decode(decoder, reference, 0, 0, bitmap);
    return bitmap;
}

}  // namespace

struct PageDecoder::Header {
    uint32_t number;
    unsigned type;
    std::vector<const Result*> referred;
    uint32_t length;
};

PageDecoder::PageDecoder(uint32_t width, uint32_t height, size_t data_size)
    : m_expected_height(height), m_budget(CountSparePixels(data_size) + e_passes_over_page * width * height) {}

/// 7.2
PageDecoder::Header PageDecoder::ReadHeader(BitInput& input) const {
    Header header{input.Read(32)};
    input.Read(1);
    const int page_bits = input.Read(1) ? 32 : 8;
    header.type = input.Read(6);

    // Flags follow the count that say which segments may be forgotten; we keep all.
    uint32_t count = input.Read(3);
    if (count == 7)
        input.ReadBytes(((count = input.Read(29)) + 8) / 8);
    input.SkipToNextByte();
    while (count-- > 0)
        if (const auto found = m_results.find(input.Read(header.number <= 256     ? 8
                                                         : header.number <= 65536 ? 16
                                                                                  : 32));
            found != m_results.end())
            header.referred.push_back(&found->second);

    input.Read(page_bits);
    header.length = input.Read(32);
    return header;
}

void PageDecoder::Read(std::span<const uint8_t> segments) {
    for (BitInput input(segments); input.Rest().size() >= e_shortest_header;) {
        const std::span<const uint8_t> rest = input.Rest();
        const bool is_sound = Common::SurviveDamage([&] {  // the other segments may still show much of the page
            const Header header = ReadHeader(input);
            ReadSegment(header, input.ReadBytes(header.length == e_unknown ? FindLength(input.Rest()) : header.length));
        });
        // Some writers fill up the data with zeros.
        m_is_damaged |= !is_sound && std::ranges::any_of(rest, [](uint8_t byte) { return byte != 0; });
    }
}

void PageDecoder::ReadSegment(const Header& header, std::span<const uint8_t> data) {
    Segment segment{BitInput(data), header.referred, m_budget};
    if (header.type >= e_page_information && header.type != e_table) {
        if (header.type == e_page_information)
            ReadPageInformation(segment.input);
        return;  // the others only mark ends, or comment
    }

    m_budget.Spend(256, 256);  // for its contexts
    if (header.type == e_symbol_dictionary)
        m_results[header.number] = DecodeSymbolDictionary(segment);
    else if (header.type == e_pattern_dictionary)
        m_results[header.number] = DecodePatternDictionary(segment);
    else if (header.type == e_table)
        m_results[header.number] = {.table = HuffmanTable::Read(segment.input)};
    else
        ReadRegion(header, segment);
}

void PageDecoder::ReadPageInformation(BitInput& input) {
    const uint32_t width = input.Read(32), height = input.Read(32);
    input.ReadBytes(8);  // the resolution
    const bool is_black = input.Read(8) & 4;
    if (m_page.GetHeight() == 0)
        m_page = Bitmap(width, height == e_unknown ? m_expected_height : height, m_budget, is_black);
}

void PageDecoder::ReadRegion(const Header& header, Segment& segment) {
    BitInput& input = segment.input;
    const int64_t width = input.Read(32);
    int64_t height = input.Read(32);
    const int64_t x = input.ReadSigned(32), y = input.ReadSigned(32);
    const auto op = static_cast<Operator>(input.Read(8) & 7);
    if (header.length == e_unknown)
        height = std::min<int64_t>(height, Common::ReadBigEndian(input.Rest(), input.Rest().size() - 4, 4));

    Bitmap region;
    switch (header.type & ~3) {
        case e_text_region:
            region = DecodeTextRegion(segment, width, height);
            break;
        case e_halftone_region:
            region = DecodeHalftoneRegion(segment, width, height);
            break;
        case e_generic_region:
            region = DecodeGenericRegion(segment, width, height);
            break;
        case e_refinement_region:
            if (const Bitmaps earlier = segment.CollectBitmaps(); earlier.empty())
                region = DecodeRefinementRegion(segment, width, height, m_page.Slice(x, y, width, height, m_budget));
            else
                region = DecodeRefinementRegion(segment, width, height, *earlier.front());
            break;
        default:
            VNX_THROW(e_damaged);
    }

    if (header.type & 3)
        m_page.Combine(region, x, y, op, m_budget);
    else
        m_results[header.number] = {{std::make_shared<Bitmap>(std::move(region))}};
}

}  // namespace vnx::Filters::JBIG2
