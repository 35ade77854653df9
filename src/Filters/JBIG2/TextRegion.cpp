/*
 * Decodes text regions, which are symbols placed along strips. DecodeTextRegion reads the header
 * and sets up a TextCoding, whose Decode goes from strip to strip and has each symbol read,
 * refined if need be, and drawn. Symbol dictionaries use the same TextCoding with its defaults to
 * make symbols of others. All parts read from the same body, so no read may be moved or left out.
 */
#include "Filters/JBIG2/TextRegion.h"

#include "Common/Damage.h"

namespace vnx::Filters::JBIG2 {
namespace {

/// 7.4.3.1.7: the lengths of the symbols' prefixes are themselves coded, with runs.
HuffmanTable ReadIDTable(BitInput& input, size_t symbol_count) {
    enum RunCode { e_repeat = 32, e_few_zeros, e_many_zeros, e_run_codes };
    std::vector<uint8_t> lengths(e_run_codes);
    for (uint8_t& length : lengths)
        length = static_cast<uint8_t>(input.Read(4));
    const HuffmanTable run_codes = HuffmanTable::ForLengths(lengths);

    for (lengths.clear(); lengths.size() < symbol_count;) {
        // Codes below 32 are lengths themselves. 32 repeats the last length 3 to 6 times, 33
        // stands for 3 to 10 zeros, and 34 for 11 to 138.
        const int64_t code = *run_codes.Decode(input);
        if (code < e_repeat)
            lengths.push_back(static_cast<uint8_t>(code));
        else if (code == e_repeat)
            lengths.resize(lengths.size() + 3 + input.Read(2), lengths.empty() ? 0 : lengths.back());
        else
            lengths.resize(lengths.size() + (code == e_few_zeros ? 3 + input.Read(3) : 11 + input.Read(7)));
    }
    input.SkipToNextByte();
    // The last run may go too far: with ten symbols, eight lengths and a run of five make 13, of
    // which three are dropped.
    lengths.resize(symbol_count);
    return HuffmanTable::ForLengths(lengths);
}

// The calls follow the order of the flag fields, which also settles which field gets which table
// of the segments referred to. A choice of 3 is beyond each list, and so takes the next of those.
void ChooseTables(Segment& segment, Flags choices, TextCoding& text) {
    text.first_s.table = &segment.ChooseTable(choices.Take(2), {6, 7});
    text.delta_s.table = &segment.ChooseTable(choices.Take(2), {8, 9, 10});
    text.delta_t.table = &segment.ChooseTable(choices.Take(2), {11, 12, 13});
    for (NumberKind* kind : {&text.delta_width, &text.delta_height, &text.delta_x, &text.delta_y})
        kind->table = &segment.ChooseTable(choices.Take(2), {14, 15});
    text.refinement_size.table = &segment.ChooseTable(choices.Take(), {1});
}

}  // namespace

TextCoding::TextCoding(Body& source, const Bitmaps& known_symbols, uint64_t symbol_count, RefinementCoding& coding)
    : body(source),
      symbols(known_symbols),
      refinement(coding),
      id_bits(std::max<int>(IndexBits(symbol_count), source.IsHuffman())) {
    body.GetBudget().Spend(8, static_cast<int64_t>(symbol_count));
    id_contexts.resize(size_t{1} << id_bits);
}

const Bitmap& TextCoding::ReadSymbol() {
    const uint64_t id = !body.IsHuffman() ? body.Arithmetic().DecodeSymbolID(id_contexts, id_bits)
                        : id_table        ? *id_table->Decode(body.Input())
                                          : body.Input().Read(id_bits);
    // In a dictionary, the bits also allow for symbols that are still to come, so an ID may name
    // one that does not exist yet.
    VNX_CHECK(id < symbols.size(), e_damaged);
    return *symbols[id];
}

void TextCoding::ReadRefinement(const Bitmap& symbol, int64_t x, int64_t y, Bitmap& bitmap) {
    x += body.Read(delta_x);
    y += body.Read(delta_y);
    if (!body.IsHuffman())
        return refinement.Decode(body.Arithmetic(), symbol, x, y, bitmap);
    // With Huffman coding, the refined pixels are a run of bytes with arithmetic coding, so each
    // symbol gets a decoder of its own.
    const int64_t size = body.Read(refinement_size);
    ArithmeticDecoder decoder(body.Input().ReadBytes(size));
    refinement.Decode(decoder, symbol, x, y, bitmap);
}

int64_t TextCoding::DrawInstance(int64_t s, int64_t t, Bitmap& bitmap) {
    const Bitmap* symbol = &ReadSymbol();
    Bitmap refined;
    // The bit is in the data only if the region refines at all.
    if (refines && body.ReadSmall(is_refined, 1)) {
        const int64_t wider = body.Read(delta_width), higher = body.Read(delta_height);
        refined = Bitmap(symbol->GetWidth() + wider, symbol->GetHeight() + higher, body.GetBudget());
        // The growth is split between both sides, rounded down: 3 more columns shift by 1, and 3
        // fewer by -2.
        ReadRefinement(*symbol, wider >> 1, higher >> 1, refined);
        symbol = &refined;
    }

    // Along the strip, a symbol starts at s whatever its anchor; only across it does the anchor
    // count. At t = 30, a symbol 10 high that is anchored at the bottom has its top row at 21.
    const int64_t width = symbol->GetWidth(), height = symbol->GetHeight();
    if (is_transposed)
        bitmap.Combine(*symbol, is_anchored_at_right ? t - width + 1 : t, s, op, body.GetBudget());
    else
        bitmap.Combine(*symbol, s, is_anchored_at_top ? t : t - height + 1, op, body.GetBudget());
    return is_transposed ? height : width;
}

void TextCoding::Decode(uint64_t instance_count, Bitmap& bitmap) {
    const int64_t strip_size = 1 << strip_bits;
    // The first number is negated: with strips of 4, a 5 starts at -20, and a 6 for the first
    // strip then leads to 4.
    int64_t strip_t = -body.Read(delta_t) * strip_size, strip_s = 0;
    while (instance_count > 0) {
        strip_t += body.Read(delta_t) * strip_size;
        // This adds to the start of the previous strip, not to its end.
        strip_s += body.Read(first_s);
        for (int64_t s = strip_s; instance_count > 0;) {
            const int64_t t = strip_t + (strip_bits > 0 ? body.ReadSmall(t_in_strip, strip_bits) : 0);
            // This leads to the symbol's last column: 10 wide at s = 5, it gives 14, and a gap of
            // 3 then gives 17 if the offset is 0.
            s += DrawInstance(s, t, bitmap) - 1;
            --instance_count;
            // Even after the last instance this must be read, to consume the end of the strip: in
            // a dictionary, more data follow.
            const std::optional<int64_t> gap = body.ReadOptional(delta_s);
            if (!gap)
                break;
            s += *gap + s_offset;
        }
    }
}

Bitmap DecodeTextRegion(Segment& segment, int64_t width, int64_t height) {
    BitInput& input = segment.input;
    const uint32_t flag_word = input.Read(16);
    Flags flags(flag_word);
    const bool is_huffman = flags.Take(), refines = flags.Take();
    const Flags table_choices(is_huffman ? input.Read(16) : 0);
    // The top flag is needed early, since the adaptive pixels stand before the instance count.
    RefinementCoding refinement(flag_word >> 15);
    if (refines)
        refinement.ReadAdaptivePixels(input);
    const uint32_t instance_count = input.Read(32);

    const Bitmaps symbols = segment.CollectBitmaps();
    Body body(segment, is_huffman);
    TextCoding text(body, symbols, symbols.size(), refinement);
    text.refines = refines;
    text.strip_bits = flags.Take(2);
    text.is_anchored_at_top = flags.Take();
    text.is_anchored_at_right = flags.Take();
    text.is_transposed = flags.Take();
    text.op = static_cast<Operator>(flags.Take(2));
    Bitmap bitmap(width, height, segment.budget, flags.Take());
    // Five bits with a sign: 5 stays 5, 31 becomes -1 and 16 becomes -16.
    text.s_offset = static_cast<int>(flags.Take(5) ^ 16) - 16;
    if (is_huffman) {
        ChooseTables(segment, table_choices, text);
        text.id_table = ReadIDTable(input, symbols.size());
    }

    // The text up to the damage is better than none.
    Common::SurviveDamage([&] { text.Decode(instance_count, bitmap); });
    return bitmap;
}

}  // namespace vnx::Filters::JBIG2
