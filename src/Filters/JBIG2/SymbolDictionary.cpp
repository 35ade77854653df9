/*
 * Decodes a symbol dictionary into the bitmaps that it exports. The header is read first; then the
 * symbols of the segments referred to start the list, and each new one is appended, so that later
 * symbols can be refined from or composed of all earlier ones. Once the list has reached its full
 * count, run lengths tell which symbols are exported. Everything is read from one input, so the
 * order of the calls is the order of the data.
 */
#include <numeric>
#include <utility>

#include "Filters/JBIG2/TextRegion.h"

namespace vnx::Filters::JBIG2 {
namespace {

/// 7.4.2.1
struct Header {
    explicit Header(Segment& segment);

    bool is_huffman, refines;
    NumberKind delta_height, delta_width, bitmap_size, instance_count;
    bool keeps_contexts;
    GenericCoding generic{0};
    RefinementCoding refinement{0};
    uint32_t new_count;
};

void InheritContexts(const Segment& segment, Header& header) {
    // The last segment referred to that has kept contexts counts. Their number must equal that of
    // this header's own generic coding, or the dictionary is refused.
    const auto last = std::ranges::find_if(segment.referred.rbegin(), segment.referred.rend(),
                                           [](const Result* result) { return !result->generic_contexts.empty(); });
    VNX_CHECK(last != segment.referred.rend() && (*last)->generic_contexts.size() == header.generic.contexts.size(),
              e_damaged);
    header.generic.contexts = (*last)->generic_contexts;
    header.refinement.contexts = (*last)->refinement_contexts;
}

Header::Header(Segment& segment) {
    BitInput& input = segment.input;
    Flags flags(input.Read(16));
    is_huffman = flags.Take();
    refines = flags.Take();
    // Without Huffman coding the product is 0, so that each choice below falls on a standard table
    // and none is sought among the segments referred to.
    Flags choices(flags.Take(6) * is_huffman);
    delta_height.table = &segment.ChooseTable(choices.Take(2), {4, 5});
    delta_width.table = &segment.ChooseTable(choices.Take(2), {2, 3});
    bitmap_size.table = &segment.ChooseTable(choices.Take(), {1});
    instance_count.table = &segment.ChooseTable(choices.Take(), {1});
    const bool inherits_contexts = flags.Take();
    keeps_contexts = flags.Take();
    generic = GenericCoding(flags.Take(2));
    refinement.number = flags.Take();

    if (!is_huffman)
        generic.ReadAdaptivePixels(input);
    if (refines)
        refinement.ReadAdaptivePixels(input);
    if (inherits_contexts)
        InheritContexts(segment, *this);
    input.Read(32);  // how many symbols are exported; their list tells that too
    new_count = input.Read(32);
}

/// 6.5: symbols come in classes of one height.
class DictionaryReader {
public:
    explicit DictionaryReader(Segment& segment)
        : m_header(segment),
          m_body(segment, m_header.is_huffman),
          m_symbols(segment.CollectBitmaps()),
          m_total(m_symbols.size() + m_header.new_count),
          m_text(m_body, m_symbols, m_total, m_header.refinement) {}

    Result Read() {
        // A class codes only the difference from the height before: 20 and then 3 make classes of
        // heights 20 and 23.
        for (int64_t height = 0; m_symbols.size() < m_total;)
            ReadHeightClass(height += m_body.Read(m_header.delta_height));
        Result result{ReadExported()};
        // The contexts can be moved out, since all symbols have been decoded by now.
        if (m_header.keeps_contexts) {
            result.generic_contexts = std::move(m_header.generic.contexts);
            result.refinement_contexts = std::move(m_header.refinement.contexts);
        }
        return result;
    }

private:
    void Add(Bitmap symbol) { m_symbols.push_back(std::make_shared<Bitmap>(std::move(symbol))); }

    void ReadHeightClass(int64_t height) {
        const bool is_one_bitmap = m_header.is_huffman && !m_header.refines;
        std::vector<int64_t> widths;
        // Widths are differences too, and start from 0 in each class: 10, 2 and -3 make symbols
        // 10, 12 and 9 wide. The class ends where there is no number.
        for (int64_t width = 0; const std::optional<int64_t> step = m_body.ReadOptional(m_header.delta_width);) {
            width += *step;
            // Widths that still wait for their common bitmap count as symbols here, as they are
            // not in the list yet.
            VNX_CHECK(m_symbols.size() + widths.size() < m_total && width >= 0 && width <= INT32_MAX, e_damaged);
            if (is_one_bitmap)
                widths.push_back(width);
            else
                Add(ReadSymbol(width, height));
        }
        if (!is_one_bitmap)
            return;

        // The symbols of the class lie side by side. Widths of 10, 12 and 9 make a bitmap 31 wide,
        // cut at x = 0, 10 and 22.
        const Bitmap all = ReadCollectiveBitmap(std::reduce(widths.begin(), widths.end()), height);
        int64_t x = 0;
        for (const int64_t width : widths)
            Add(all.Slice(std::exchange(x, x + width), 0, width, height, m_body.GetBudget()));
    }

    Bitmap ReadSymbol(int64_t width, int64_t height) {
        Bitmap symbol(width, height, m_body.GetBudget());
        // Without refinement, only arithmetic coding gets here, because Huffman-coded symbols then
        // come as one bitmap per class. So the arithmetic decoder exists.
        if (!m_header.refines)
            m_header.generic.Decode(m_body.Arithmetic(), symbol);
        else if (const int64_t count = m_body.Read(m_header.instance_count); count == 1)
            m_text.ReadRefinement(m_text.ReadSymbol(), 0, 0, symbol);
        else
            m_text.Decode(count, symbol);
        return symbol;
    }

    Bitmap ReadCollectiveBitmap(int64_t width, int64_t height) {
        Bitmap bitmap(width, height, m_body.GetBudget());
        // A size of 0 means that the rows follow uncompressed, in whole bytes. The bits beyond the
        // width then come from the file, and are cleared.
        if (const int64_t size = m_body.Read(m_header.bitmap_size); size != 0) {
            DecodeMMR(m_body.Input().ReadBytes(size), bitmap);
            return bitmap;
        }
        for (int y = 0; y < height; ++y)
            std::ranges::copy(m_body.Input().ReadBytes(bitmap.Row(y).size()), bitmap.Row(y).begin());
        bitmap.ClearPadding();
        return bitmap;
    }

    /// Runs of symbols are left out and exported by turns.
    Bitmaps ReadExported() {
        NumberKind run_length{&HuffmanTable::Standard(1)};
        Bitmaps exported;
        bool is_exported = false;
        // The runs cover the symbols referred to as well as the new ones. With five symbols, runs
        // of 2 and 3 export the last three, and runs of 0 and 5 export all.
        for (auto next = m_symbols.begin(); next != m_symbols.end(); is_exported = !is_exported) {
            const int64_t count = m_body.Read(run_length);
            VNX_CHECK(count >= 0 && count <= m_symbols.end() - next, e_damaged);
            if (is_exported)
                exported.insert(exported.end(), next, next + count);
            next += count;
        }
        return exported;
    }

    // The order of these members matters: the header must be read before the body starts on the
    // rest of the input, and m_text keeps references to the body, the symbols and the refinement
    // coding.
    Header m_header;
    Body m_body;
    Bitmaps m_symbols;
    const uint64_t m_total;
    TextCoding m_text;
};

}  // namespace

Result DecodeSymbolDictionary(Segment& segment) { return DictionaryReader(segment).Read(); }

}  // namespace vnx::Filters::JBIG2
