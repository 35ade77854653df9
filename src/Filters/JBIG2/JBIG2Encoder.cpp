#include "Filters/JBIG2/JBIG2Encoder.h"

#include <algorithm>
#include <bit>
#include <span>
#include <utility>

#include "Common/ByteOrder.h"
#include "Filters/JBIG2/ArithmeticEncoder.h"

namespace vnx::Filters {
namespace {

using Bytes = std::vector<uint8_t>;
using NumberContexts = ArithmeticEncoder::NumberContexts;

enum SegmentType { e_symbol_dictionary = 0, e_text_region = 6, e_generic_region = 38, e_page_information = 48 };

constexpr int e_max_symbol_side = 256;
/// Saying where a symbol stands costs about as much as coding a speck.
constexpr size_t e_least_symbol_area = 16;

template <class Range>
void Append(Bytes& bytes, const Range& more) {
    bytes.insert(bytes.end(), std::begin(more), std::end(more));
}

/// The dictionary is segment 0 and belongs to no page; a text region refers to it.
void AppendSegment(Bytes& stream, uint32_t number, SegmentType type, const Bytes& data) {
    Common::AppendBigEndian(stream, number, 4);
    stream.push_back(type);
    if (type == e_text_region)
        stream.insert(stream.end(), {0x23, 0});
    else
        stream.push_back(type == e_symbol_dictionary);
    stream.push_back(type != e_symbol_dictionary);
    Common::AppendBigEndian(stream, static_cast<uint32_t>(data.size()), 4);
    Append(stream, data);
}

/// Pages and regions both begin so: a size, two numbers that we leave 0, and a byte of flags.
Bytes BeginArea(int width, int height, uint8_t flags) {
    Bytes bytes;
    for (const int value : {width, height, 0, 0})
        Common::AppendBigEndian(bytes, value, 4);
    bytes.push_back(flags);
    return bytes;
}

Bytes EncodeGenericRegion(const BilevelImage& image) {
    Bytes bytes = BeginArea(image.width, image.height, 0);
    bytes.push_back(0);  // arithmetic coding, template 0
    Append(bytes, ArithmeticEncoder::e_adaptive_pixels);
    ArithmeticEncoder encoder;
    encoder.EncodeBitmap(image);
    Append(bytes, encoder.Finish());
    return bytes;
}

/// Black pixels that touch each other, at least at a corner.
struct Component {
    struct Run {
        int y, begin, end;
    };

    /// Takes the one at (x, y) out of the image.
    Component(BilevelImage& image, int x, int y) : left(x), top(y), right(x), bottom(y) {
        TakeRun(image, x, y);
        for (size_t i = 0; i < runs.size(); ++i) {
            const Run run = runs[i];
            for (const int next_y : {run.y - 1, run.y + 1})
                if (next_y >= 0 && next_y < image.height)
                    for (int next_x = std::max(run.begin - 1, 0); next_x <= std::min(run.end, image.width - 1);
                         ++next_x)
                        if (image.Row(next_y)[next_x])
                            TakeRun(image, next_x, next_y);
        }
    }

    void TakeRun(BilevelImage& image, int x, int y) {
        uint8_t* row = image.Row(y);
        Run run{y, x, static_cast<int>(std::find(row + x, row + image.width, 0) - row)};
        while (run.begin > 0 && row[run.begin - 1])
            --run.begin;
        std::fill(row + run.begin, row + run.end, 0);
        runs.push_back(run);
        left = std::min(left, run.begin);
        right = std::max(right, run.end);
        bottom = std::max(bottom, y + 1);
    }

    BilevelImage ToImage() const {
        BilevelImage image(right - left, bottom - top);
        for (const Run& run : runs)
            std::fill_n(image.Row(run.y - top) + run.begin - left, run.end - run.begin, 1);
        return image;
    }

    int left, top, right, bottom;
    std::vector<Run> runs;
};

}  // namespace

void JBIG2Encoder::AddPage(BilevelImage image) {
    Page& page = m_pages.emplace_back(Page{image.width, image.height, {}, std::vector<bool>(image.pixels.size())});
    for (auto at = image.pixels.begin(); (at = std::find(at, image.pixels.end(), 1)) != image.pixels.end();) {
        const size_t index = at - image.pixels.begin();
        const Component found(image, static_cast<int>(index % image.width), static_cast<int>(index / image.width));
        if (std::max(found.right - found.left, found.bottom - found.top) > e_max_symbol_side) {
            for (const Component::Run& run : found.runs)
                std::fill_n(page.large_shapes.begin() + int64_t{run.y} * image.width + run.begin, run.end - run.begin,
                            true);
            continue;
        }
        const auto shape = m_shapes.try_emplace(found.ToImage()).first;
        ++shape->second.count;
        page.instances.push_back({found.left, found.top, shape});
    }
}

Bytes JBIG2Encoder::EncodeGlobals() {
    ArithmeticEncoder encoder;
    NumberContexts heights{}, widths{}, exports{};
    int height = 0, width = 0;
    for (auto& [shape, use] : m_shapes) {
        if (use.count < 2 || shape.pixels.size() < e_least_symbol_area)
            continue;
        if (shape.height != height) {  // symbols come in classes of one height
            if (m_symbol_count > 0)
                encoder.EncodeOutOfBand(widths);
            encoder.EncodeNumber(heights, shape.height - std::exchange(height, shape.height));
            width = 0;
        }
        encoder.EncodeNumber(widths, shape.width - std::exchange(width, shape.width));
        encoder.EncodeBitmap(shape);
        use.symbol_id = static_cast<int32_t>(m_symbol_count++);
    }
    if (m_symbol_count == 0)
        return {};
    if (m_symbol_count == 1) {  // decoders disagree on how many bits name the only symbol: add a blank one
        encoder.EncodeNumber(widths, 0);
        encoder.EncodeBitmap(BilevelImage(width, height));
        ++m_symbol_count;
    }
    encoder.EncodeOutOfBand(widths);
    encoder.EncodeNumber(exports, 0);  // none is private, all are exported
    encoder.EncodeNumber(exports, static_cast<int32_t>(m_symbol_count));

    Bytes dictionary = {0, 0};  // arithmetic coding, template 0, no refinement
    Append(dictionary, ArithmeticEncoder::e_adaptive_pixels);
    Common::AppendBigEndian(dictionary, m_symbol_count, 4);
    Common::AppendBigEndian(dictionary, m_symbol_count, 4);
    Append(dictionary, encoder.Finish());
    Bytes stream;
    AppendSegment(stream, 0, e_symbol_dictionary, dictionary);
    return stream;
}

Bytes JBIG2Encoder::EncodeTextRegion(const Page& page, std::vector<Instance> instances) const {
    std::ranges::sort(instances, {},
                      [](const Instance& instance) { return std::pair(instance.GetBottom(), instance.left); });
    const int id_width = std::bit_width(m_symbol_count - 1);
    std::vector<ArithmeticEncoder::Context> ids(size_t{1} << id_width);
    NumberContexts strips{}, starts{}, gaps{};
    ArithmeticEncoder encoder;

    // A strip holds the symbols that stand on one row.
    encoder.EncodeNumber(strips, 0);
    int bottom = 0, start = 0;
    for (auto next = instances.begin(); next != instances.end(); encoder.EncodeOutOfBand(gaps)) {
        encoder.EncodeNumber(strips, next->GetBottom() - std::exchange(bottom, next->GetBottom()));
        encoder.EncodeNumber(starts, next->left - std::exchange(start, next->left));
        while (true) {
            encoder.EncodeSymbolID(ids, id_width, next->shape->second.symbol_id);
            const int right = next->left + next->shape->first.width - 1;
            if (++next == instances.end() || next->GetBottom() != bottom)
                break;
            encoder.EncodeNumber(gaps, next->left - right);
        }
    }

    Bytes bytes = BeginArea(page.width, page.height, 0);
    Common::AppendBigEndian(bytes, 0, 2);  // arithmetic coding; symbols are placed by their lower left corner
    Common::AppendBigEndian(bytes, static_cast<uint32_t>(instances.size()), 4);
    Append(bytes, encoder.Finish());
    return bytes;
}

Bytes JBIG2Encoder::EncodePage(size_t index) {
    const Page page = std::move(m_pages[index]);
    BilevelImage rest(page.width, page.height);
    std::copy(page.large_shapes.begin(), page.large_shapes.end(), rest.pixels.begin());
    std::vector<Instance> symbols;
    for (const Instance& instance : page.instances) {
        const auto& [shape, use] = *instance.shape;
        if (use.symbol_id >= 0)
            symbols.push_back(instance);
        else
            for (int y = 0; y < shape.height; ++y)
                for (int x = 0; x < shape.width; ++x)
                    rest.Row(instance.top + y)[instance.left + x] |= shape.Row(y)[x];
    }

    constexpr uint8_t e_lossless = 1;
    Bytes stream, information = BeginArea(page.width, page.height, e_lossless);
    Common::AppendBigEndian(information, 0, 2);  // no stripes
    AppendSegment(stream, 1, e_page_information, information);
    AppendSegment(stream, 2, e_generic_region, EncodeGenericRegion(rest));
    if (!symbols.empty())
        AppendSegment(stream, 3, e_text_region, EncodeTextRegion(page, std::move(symbols)));
    return stream;
}

}  // namespace vnx::Filters
